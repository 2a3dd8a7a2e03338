import type { UnreadSummary } from '#src/chat/message-count-rules'
import { eventsBetween } from '#src/journal/calendar/day-rules'
import { CELLS, readBoard } from '#src/relations/games/gomoku/gomoku-rules'
import { localToday } from '#src/runtime/basics/date-rules'
import { listOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { recentChats } from '#src/shell/home-chat-rules'
import { agent, findRole, noChatYet } from '#src/ui/agent'
import { callLocalApi } from '#src/ui/local-api'
import { pages } from '#src/ui/pages'
import { readStoredJson } from '#src/ui/stored/local-store'
import { anniversaryData, calendarData, calendarWindow, moodData } from '../../data-rules'
import type { WidgetData, WidgetKind } from '../../types'

export type LoadedKind = Exclude<WidgetKind, 'photo'>

type Loaders = { [Kind in LoadedKind]: () => WidgetData[Kind] | Promise<WidgetData[Kind]> }

/** Reads what the widgets show. `counted` is what the home counted last. */
export const createWidgetLoaders = (counted: () => UnreadSummary): Loaders => ({
  'recent-chat'() {
    const { conversations, groups } = counted()
    const entries = recentChats(pages.homeChats(), agent()).map((recent) => {
      const { kind, id, name, avatar, line } = recent.chat
      const title = kind === 'conv' ? line : ''
      const unread = (kind === 'group' ? groups : conversations)[id] ?? 0
      return {
        ...{ kind, id, name, title, avatar, unread },
        get at() {
          return recent.saidAt
        },
        get message() {
          return recent.message
        },
      }
    })
    return { entries, none: noChatYet() }
  },

  mood: async () => moodData(await callLocalApi('/moods?limit=14'), Date.now()),

  async diary() {
    const notes = await callLocalApi('/notes?kind=diary')
    const entries = notes.slice(0, 3).map(({ date, createdAt, title, content }) => ({
      date: date || localToday(createdAt || Date.now()),
      title: title.trim(),
      content: content.trim(),
    }))
    return { entries }
  },

  async calendar() {
    const events = await callLocalApi(eventsBetween(...calendarWindow(Date.now())))
    return calendarData(events, Date.now())
  },

  async anniversary() {
    const all = await callLocalApi(`/anniversaries?localDate=${localToday(Date.now())}`)
    return anniversaryData(all, Date.now())
  },

  async moments() {
    const [latest] = agent().listMoments()
    if (!latest) return { latest: null, unread: 0 }
    const { authorId, authorName, content, images, createdAt } = latest
    const stored = images[0] ?? latest.image
    const author =
      authorId === 'user'
        ? agent().getSettings().userProfile.name || '你'
        : findRole(authorId)?.character.name || authorName || 'TA'
    const image = stored ? await agent().resolveChatImageUrl(stored) : ''
    return {
      latest: { author, content, image, hasImage: Boolean(stored), at: createdAt },
      unread: counted().momentsUnread,
    }
  },

  gomoku() {
    const { board, moves, active, result } = recordOf(readStoredJson('vemo_gomoku_state_v1'))
    return {
      board: listOf(board).length === CELLS ? readBoard(board) : null,
      moves: listOf(moves).length,
      active: active !== false,
      result: textOf(result),
    }
  },
})
