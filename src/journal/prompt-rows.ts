import type { PromptRows } from '#src/agent/prompt/prompt-row-rules'
import { WHOSE_WORDS } from '#src/agent/prompt/user-context-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { Mood } from '#src/runtime/types'
import { type DatedAnniversary, decorateAnniversary } from './anniversary-rules'
import { eventLine, eventsKnown, isOver } from './calendar/appointment-rules'

const moodLine = ({ date, emoji, note }: Mood): string => [date, emoji, note].filter(Boolean).join(' ')

const AGREED = `【你们已经约好的事】
这些是 TA 或你（经 TA 同意）写进共享日历的真实约定，有你们一起的，也有只是 TA 自己的，比如上班、看牙。别装作现在才知道；除非工具真的成功了，也别说自己取消或改了哪一项。`

const TODAY = `【今天的重要日子】${WHOSE_WORDS}`
const KNOWN_DAYS = `【你们的纪念日】${WHOSE_WORDS}TA 问起时你记得；不到那天，不用提起。`
const MOST_DAYS = 20

/** Models miscount days; and without the first one nobody knows how many years it has been. */
const dayLine = ({ date, title, daysUntil }: DatedAnniversary): string =>
  `- ${date} ${title}${daysUntil > 0 ? `（还有 ${daysUntil} 天）` : ''}`

/** The user changes and deletes them in the phone's own calendar, which tells nobody. */
const CHECK = 'TA 也可能已经在手机日历里改掉或删掉了哪一项：要提起、提醒之前，先用 calendar_events_list 核对。'

const MOST_AHEAD = 8

const listed = (heading: string, lines: string[]): string => (lines.length ? [heading, ...lines].join('\n') : '')

/** The user's moods and days in the prompt. */
export const createJournalRows = (rt: Runtime): PromptRows => ({
  moods() {
    const latest = [...rt.records.db().moods].sort((a, b) => (a.date < b.date ? 1 : -1)).slice(0, 5)
    return listed('【最近心情】这是 TA 的心情，TA 自己记的。', latest.map(moodLine))
  },

  anniversaries({ role, localDate }) {
    const own = rt.records.db().anniversaries.filter(({ characterId }) => characterId === role.id)
    const days = own.map((one) => decorateAnniversary(one, localDate))
    const today = days.filter(({ isToday }) => isToday)
    const others = days.filter(({ isToday }) => !isToday).slice(-MOST_DAYS)
    return [listed(TODAY, today.map(dayLine)), listed(KNOWN_DAYS, others.map(dayLine))].filter(Boolean).join('\n\n')
  },

  appointments({ role, toolNames }) {
    const now = rt.phone.clock.now()
    const known = eventsKnown(rt.records.db().calendarEvents, role.id, now)
    const next = known.slice(0, MOST_AHEAD + known.filter((event) => isOver(event, now)).length)
    const isOnPhone = next.some(({ source }) => source === 'system')
    const canList = toolNames?.includes('calendar_events_list')
    const check = isOnPhone && canList ? CHECK : ''
    const lines = next.map((event) => eventLine(event, now))
    const more = canList ? '后面还有，用 calendar_events_list 查。' : '后面还有，这里没有列出来。'
    if (known.length > next.length) lines.push(more)
    return listed(AGREED + check, lines)
  },
})
