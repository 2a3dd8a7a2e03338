import type { FullConversation } from '#src/agent/types'
import type { AppEvents } from '#src/runtime/events/types'
import { agent } from '#src/ui/agent'
import { followRole } from '#src/ui/controls/follow-role'
import { selectElement, writeText } from '#src/ui/elements'
import { homeIsShown } from '#src/ui/home-shown'
import { callLocalApi } from '#src/ui/local-api'
import { mayLeavePlaces } from '#src/ui/overlays/form-overlay'
import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { afterReady } from '#src/ui/ready'
import { markConversationRead, readReadMarks } from '#src/ui/stored/read-marks'
import type { History } from '../history/history-view-rules'
import { refreshIMsgBlackContactCard } from './black-theme/contact-card'
import { chatState, stopReply } from './chat-state'
import { goOnTyping } from './composer/input'
import { hideContextNotice, refreshContextNotice } from './info/summary/context-notice'
import {
  continuesShown,
  drawEarlier,
  dropUnstoredRows,
  emptyList,
  HISTORY_PAGE_SIZE,
  hasOtherLook,
  hasUnstoredRows,
  showHistory,
  showNewest,
  shownHistory,
} from './messages/message-list'
import { refreshReplyControls } from './reply-controls'
import { refreshRoleHeader } from './role-header'
import { isAtEnd, jumpToMessage, keepPlace, keepRowInPlace, scrollChatToEnd, stickToBottom } from './scroll'

/** So many stand above a message that was asked for. */
const ABOVE_ASKED = 20
/** Whoever reads through years has so many rows on the page, and not all of them. */
const MOST_ROWS = 300
/** A chat that is there sooner comes onto the screen with its messages. */
const SLOW_MS = 60
const SLOW_PICTURES_MS = 400

const historyOf = ({ messages, branchPoints = {} }: FullConversation): History => ({ messages, branchPoints })

const tellEmpty = (text: string): void => writeText('agent-empty-sub', text)

const clearChatView = (): void => {
  emptyList()
  hideContextNotice()
  refreshIMsgBlackContactCard()
  refreshReplyControls()
}

/** The page is free for something else: a new chat, another role. */
const leaveConversation = (): void => {
  chatState.view += 1
  chatState.openConversationId = null
  clearChatView()
}

/** The messages that are drawn. */
interface Shown {
  from: number
  to: number
}

const newest = ({ messages }: History, count = HISTORY_PAGE_SIZE): Shown => ({
  from: Math.max(0, messages.length - count),
  to: messages.length,
})

/** While a chat only grows by a few messages, what is drawn stays drawn. */
const keptShown = (history: History): Shown => {
  const { history: before, from, to } = shownHistory()
  const { messages } = history
  if (to < before.messages.length) {
    const first = before.messages.slice(from, to).find((drawn) => messages.some(({ id }) => id === drawn.id))
    const at = messages.findIndex(({ id }) => id === first?.id)
    return at < 0 ? newest(history) : { from: at, to: Math.min(messages.length, at + to - from) }
  }
  const added = messages.length - before.messages.length
  return added <= HISTORY_PAGE_SIZE && continuesShown(history)
    ? { from, to: messages.length }
    : newest(history, Math.max(HISTORY_PAGE_SIZE, to - from))
}

/** Far back, only what stands around the message is drawn. */
const shownWith = (history: History, shown: Shown, messageId: string): Shown => {
  const at = history.messages.findIndex(({ id }) => id === messageId)
  if (at < 0 || (at >= shown.from && at < shown.to)) return shown
  const from = Math.max(0, at - ABOVE_ASKED)
  const { length } = history.messages
  return { from, to: length - from > MOST_ROWS ? from + HISTORY_PAGE_SIZE : length }
}

const hasUnread = (id: string): boolean => id in agent().getUnreadSummary(readReadMarks()).conversations

/** Whoever taps a notification sees the chat that was open only in passing. */
const PASSING_MS = 4000
/** When the user last came back to the app, to which chat, and until when that one had been read. */
let cameBack = { at: 0, to: '', readUntil: 0 }

const noteReturn = (): void => {
  const to = chatState.openConversationId ?? ''
  cameBack = { at: phone().clock.now(), to, readUntil: readReadMarks().conversations?.[to] ?? 0 }
}

/** What has arrived there since then is still to be read. */
const passBy = (): void => {
  const { at, to, readUntil } = cameBack
  if (phone().clock.now() - at < PASSING_MS) markConversationRead(to, readUntil)
}

/** Openings under way. The change of role that they may cause is their own. */
let openings = 0

/** What is put into the list meanwhile would make way for the stored messages. */
export const isOpening = (): boolean => openings > 0

/**
 * Shows a chat at its newest message, or at the one that was asked for, where it says those words. `byItself`: no
 * person has opened it. `tapped`: a notification leads there. Its request, `GET /conversations/<id>`, makes the chat's
 * role the active one.
 */
export const openConversation = async (
  id: string,
  { messageId = '', words = '', byItself = false, tapped = false } = {},
): Promise<void> => {
  if (tapped && id !== cameBack.to) passBy()
  chatState.view += 1
  const { view } = chatState
  const isSameView = chatState.openConversationId === id && selectElement('#messages')!.childElementCount > 0
  chatState.openConversationId = id
  if (!isSameView) {
    clearChatView()
    tellEmpty('正在打开这段对话…')
  }
  let entered = false
  const enter = () => {
    if (!entered) pages.goChat()
    entered = true
  }
  const slow = setTimeout(enter, SLOW_MS)
  openings += 1
  try {
    const conversation = await callLocalApi(`/conversations/${id}`)
    if (view !== chatState.view) return
    const { activeProfileId, character } = agent().getSettings()
    if (conversation.characterId !== activeProfileId) return leaveConversation()
    const name = character.name.trim()
    tellEmpty(name ? `${name} 在这里` : '先为住在这里的 TA 起个名字')

    const history = historyOf(conversation)
    // Who left while reading further up finds that place again, unless the role has written since.
    const hasNews = hasUnread(id)
    const reading = isSameView && !messageId && !isAtEnd() && !hasNews
    const { from, to } = shownWith(history, reading ? keptShown(history) : newest(history), messageId)
    dropUnstoredRows()
    const changed = showHistory(history, from, { to })
    refreshReplyControls()
    enter()
    const found = !!messageId && jumpToMessage(messageId, words)
    if (messageId && !found) showToast('这条记录已经不在当前对话版本里')
    if (!found && (changed || messageId || hasNews)) {
      showNewest()
      // Going to the end lays the whole page out; the frame that shows it does so anyway.
      requestAnimationFrame(() => view === chatState.view && stickToBottom())
    }
    markConversationRead(id)
    hideContextNotice()
    if (!byItself) {
      goOnTyping()
      pages.askAdultOnce()
    }
    void pages.refreshConversationList()
  } catch (error) {
    if (view !== chatState.view) return
    enter()
    tellEmpty('这段对话暂时打不开')
    showToast((error as Error).message || '这段会话暂时无法打开')
  } finally {
    openings -= 1
    clearTimeout(slow)
  }
}

/** Brings the open chat up to date. Who reads further up is not disturbed. */
export const reloadOpenConversation = (): void => {
  const id = chatState.openConversationId
  if (!id) return
  try {
    const conversation = agent().readConversation(id)
    // Another role is taking the page, or this chat could not be opened.
    if (conversation.characterId !== agent().getSettings().activeProfileId) return
    const history = historyOf(conversation)
    const arriving = !dropUnstoredRows()
    const { from, to } = keptShown(history)
    showHistory(history, from, { to, arriving })
    refreshReplyControls()
    scrollChatToEnd()
    refreshContextNotice()
  } catch {
    // The list stays as it was.
  }
}

/** What arrives counts as read only before the user's eyes. */
export const showArrivals = async (conversationIds: string[]): Promise<void> => {
  const id = chatState.openConversationId
  if (id && conversationIds.includes(id)) {
    reloadOpenConversation()
    if (!document.hidden && !homeIsShown()) markConversationRead(id)
  }
  await pages.refreshConversationList()
}

/** An empty chat page; the first message makes the conversation. */
export const newChat = (): void => {
  leaveConversation()
  refreshRoleHeader()
  pages.goChat()
  goOnTyping()
}

/** Back to the chat that was open, or to an empty one. */
export const continueChat = async (): Promise<void> => {
  if (chatState.openConversationId) await openConversation(chatState.openConversationId)
  else pages.goChat()
}

export const followConversation = (id: string): void => {
  if (id === chatState.openConversationId) return
  leaveConversation()
  chatState.openConversationId = id
  reloadOpenConversation()
}

export const conversationDeleted = (id: string): void => {
  chatState.deleted.add(id)
  for (const reply of chatState.replies) if (reply.conversationId === id) stopReply(reply)
  if (id === chatState.openConversationId) leaveConversation()
}

const pictureLoaded = (picture: HTMLImageElement): Promise<unknown> | undefined => {
  if (picture.src && picture.complete) return undefined
  return new Promise((resolve) => {
    picture.onload = picture.onerror = resolve
  })
}

/** Pictures know their size before they come above what is read, or it would slip when they find it. */
const loadEarlier = async (): Promise<void> => {
  const { rows, show } = drawEarlier(HISTORY_PAGE_SIZE)
  const pictures = rows.flatMap((row) => [...row.querySelectorAll('img')])
  const waiting = pictures.map(pictureLoaded).filter(Boolean)
  if (waiting.length)
    await Promise.race([Promise.all(waiting), new Promise((resolve) => setTimeout(resolve, SLOW_PICTURES_MS))])
  keepPlace(show)
  const { history, from, to } = shownHistory()
  if (to - from > MOST_ROWS && !hasUnstoredRows()) showHistory(history, from, { to: from + MOST_ROWS })
}

const loadLater = (): void => {
  const { history, from, to } = shownHistory()
  const next = Math.min(history.messages.length, to + HISTORY_PAGE_SIZE)
  keepRowInPlace(() => showHistory(history, Math.max(from, next - MOST_ROWS), { to: next }))
}

/** Presses the button whenever it comes into sight; whoever uses the keyboard presses it themselves. */
const pressWhenSeen = (id: string, load: () => unknown): void => {
  const button = selectElement(id)!
  let loading = false
  const press = async () => {
    if (loading) return
    loading = true
    await load()
    loading = false
    // It may be in sight still, and only a new watch tells so.
    observer?.unobserve(button)
    observer?.observe(button)
  }
  const observer =
    'IntersectionObserver' in window
      ? new IntersectionObserver((seen) => void (seen.some(({ isIntersecting }) => isIntersecting) && press()), {
          root: selectElement('#chat'),
        })
      : undefined
  observer?.observe(button)
  button.addEventListener('click', press)
}

/** A notification was tapped. Calls ring elsewhere. */
const openNotified = async ({ conversationId, kind }: AppEvents['morvik-open-conversation']): Promise<void> => {
  if (!conversationId || kind === 'call') return
  if (await mayLeavePlaces()) await openConversation(conversationId, { tapped: true })
}

/** A role may change its face while its chat is open. An opening draws the rows itself. */
const followLook = (): void => {
  if (!openings && hasOtherLook()) reloadOpenConversation()
}

/** Its chat may have been opened before the change of role was stored and told. */
const isOpenWith = (roleId: string): boolean => {
  const id = chatState.openConversationId
  try {
    return id !== null && agent().readConversation(id).characterId === roleId
  } catch {
    return false
  }
}

export const startConversation = (): void => {
  pressWhenSeen('#chat-load-earlier', loadEarlier)
  pressWhenSeen('#chat-load-later', loadLater)
  selectElement('#chat-to-end')!.addEventListener('click', showNewest)
  phone().page.onShow(noteReturn)
  phone().events.on('morvik-open-conversation', openNotified)
  phone().events.on('morvik-wallet-changed', reloadOpenConversation)
  phone().events.on('morvik-settings-changed', followLook)
  afterReady(() =>
    followRole((roleId) => {
      if (!openings && !isOpenWith(roleId)) leaveConversation()
    }),
  )
}
