import { agent } from '#src/ui/agent'
import { selectElement, writeAttribute, writeClass } from '#src/ui/elements'
import { phone } from '#src/ui/phone'
import type { ChatLook } from '../../history/chat-look-rules'
import { eventText, type History, viewHistory } from '../../history/history-view-rules'
import type { MessageView, ReplyVersion, ShownMessage } from '../../types'
import { chatState, mayBeginAnew, shownReplies, shownReply } from '../chat-state'
import { stickToBottom } from '../scroll'
import { chatLook } from './chat-look'
import { drawActions, eventLine, messageRow, speakerName, timeDivider, typingRow } from './message-row'
import { markContinued, markNewest } from './row-neighbours'

interface DrawnMessage {
  id: string
  view: MessageView
  /** All that the drawing was made from. */
  facts: unknown[]
  /** The row, and the time above it when there is one. */
  elements: HTMLElement[]
}

const EMPTY: History = { messages: [], branchPoints: {} }

/**
 * What `#messages` shows of the stored chat. Its rows were drawn once and are plain DOM since;
 * behind them stand the rows of what is not stored yet.
 */
let shown = { history: EMPTY, from: 0, to: 0, look: '', drawn: [] as DrawnMessage[] }

export const shownHistory = (): { history: History; from: number; to: number } => shown

/** So many messages are drawn at first, and more with each step up or down. */
export const HISTORY_PAGE_SIZE = 60

const showsNewest = (): boolean => shown.to === shown.history.messages.length

const listElement = (): HTMLElement => selectElement('#messages')!

const context = () => ({
  look: chatLook(),
  platform: phone().platform,
  now: Date.now(),
  pinned: new Set(
    agent()
      .getSettings()
      .character.pinnedNotes.map(({ messageId }) => messageId),
  ),
})

const factsOf = ({ message, label, readStatus, version, pinned }: MessageView): unknown[] => [
  ...Object.values(message),
  message.transfer?.status,
  label,
  readStatus,
  version?.anchorKey,
  version?.index,
  version?.count,
  pinned,
]

const equal = (one: unknown[], other: unknown[]): boolean =>
  one.length === other.length && one.every((value, at) => value === other[at])

const rowsOf = (view: MessageView, look: ChatLook): HTMLElement[] => {
  const { message, label } = view
  if (message.event) return [eventLine(eventText(message.eventLabel), message)]
  const row = messageRow(view, look)
  writeAttribute(row, 'role', 'group')
  writeAttribute(row, 'aria-label', speakerName(message.role))
  return label ? [timeDivider(look.isImsgBlack ? 'idate' : 'wx-time', label), row] : [row]
}

const rowOf = ({ elements }: Pick<DrawnMessage, 'elements'>): HTMLElement => elements[elements.length - 1]!

const drawMessage = (view: MessageView, look: ChatLook, { rises = false } = {}): DrawnMessage => {
  const elements = rowsOf(view, look)
  if (!rises) for (const element of elements) element.classList.add('no-rise')
  const { message, version } = view
  const row = rowOf({ elements })
  if (!message.event) row.tabIndex = 0
  if (version) row.classList.add('paged')
  if (message.role === 'assistant' && (version || message.unexecuted) && row.querySelector('.msg-meta')) {
    row.classList.add('noted')
  }
  return { id: message.id ?? '', view, facts: factsOf(view), elements }
}

/** The one row that shows its time and what can be done with it. */
let opened: DrawnMessage | undefined

const openMessage = (message?: DrawnMessage): void => {
  if (opened) writeClass(rowOf(opened), 'touched', false)
  opened = message
  if (!message) return
  drawActions(rowOf(message), message.view)
  writeClass(rowOf(message), 'touched', true)
}

const drawnAs = (row: Element): DrawnMessage | undefined => shown.drawn.find((one) => rowOf(one) === row)

export const versionOfRow = (row: Element): ReplyVersion | undefined => drawnAs(row)?.view.version

/** A tap on a message opens it, the next one closes it. */
export const toggleRow = (row: Element): void => {
  const message = drawnAs(row)
  openMessage(message === opened ? undefined : message)
}

/** The focus only opens: it also comes back from the row's own buttons. */
export const openRow = (row: Element): void => {
  const message = drawnAs(row)
  if (message !== opened) openMessage(message)
}

/** Puts the rows in their order; those that stand right already are not touched. */
const place = (drawn: DrawnMessage[]): void => {
  const list = listElement()
  const placed: Element[] = []
  let next = list.firstElementChild
  for (const { elements } of drawn) {
    for (const row of elements) {
      if (row === next) {
        next = next.nextElementSibling
        continue
      }
      list.insertBefore(row, next)
      placed.push(row)
    }
  }
  for (const row of placed) {
    markContinued(row)
    markContinued(row.nextElementSibling)
  }
}

const refreshEmptyState = (): void => {
  const hasRows = !!listElement().firstElementChild
  writeAttribute(selectElement('#empty')!, 'hidden', hasRows ? '' : null)
  writeClass(selectElement('#composer')!, 'new-chat', !hasRows && !chatState.openConversationId)
}

const unstoredRows = (): Element[] => {
  const stored = new Set<Element>(shown.drawn.flatMap(({ elements }) => elements))
  return [...listElement().children].filter((row) => !stored.has(row))
}

/** A reply that is still being written stands at the end, before the messages that wait for their own. */
const placeLiveReply = (): void => {
  const [reply, ...waiting] = shownReplies()
  const bubble = reply?.bubble
  if (!showsNewest()) bubble?.remove()
  if (!bubble || !showsNewest()) return
  const said = shown.drawn.filter(({ view: { message } }) => message.role === 'user' && !message.event)
  const behind = (!mayBeginAnew(reply) && said[said.length - waiting.length]?.elements[0]) || null
  if (bubble.parentNode === listElement() && bubble.nextElementSibling === behind) return
  listElement().insertBefore(bubble, behind)
}

/**
 * What was said meanwhile is stored now; only a reply that is still being written keeps its bubble.
 * True when there were such rows.
 */
export const dropUnstoredRows = (): boolean => {
  const rows = unstoredRows()
  for (const row of rows) row.remove()
  placeLiveReply()
  return rows.length > 0
}

const takeAway = (drawn: DrawnMessage[]): void => {
  for (const { elements } of drawn) {
    for (const element of elements) {
      const next = element.nextElementSibling
      element.remove()
      markContinued(next)
    }
  }
}

const drawLoadButtons = (): void => {
  const later = shown.history.messages.length - shown.to
  for (const [id, words, count] of [
    ['#chat-load-earlier', '加载更早的消息', shown.from],
    ['#chat-load-later', '加载后面的消息', later],
  ] as const) {
    const button = selectElement(id)!
    button.textContent = `${words}（还有 ${count} 条）`
    writeAttribute(button, 'hidden', count > 0 ? null : '')
  }
}

const lookKey = (): string => {
  const { avatar, userAvatar } = agent().getSettings().character
  const faces = document.body.classList.contains('chat-avatars-on') ? [avatar, userAvatar] : []
  return [chatLook().key, speakerName('assistant'), speakerName('user'), ...faces].join('\n')
}

/** The messages that are drawn would look different now. */
export const hasOtherLook = (): boolean => shown.drawn.length > 0 && shown.look !== lookKey()

/** Whether the messages that are drawn still stand where they stood, and would look the same. */
export const continuesShown = ({ messages }: History): boolean =>
  shown.look === lookKey() &&
  shown.history.messages.slice(shown.from, shown.to).every(({ id }, at) => messages[shown.from + at]?.id === id)

/**
 * Shows the stored chat from that message on, as a rule to its end. Only rows that would look different are drawn;
 * the answer tells whether there were any. `arriving`: what is new at the end rises into its place.
 */
export const showHistory = (
  history: History,
  from: number,
  { to = history.messages.length, arriving = false } = {},
): boolean => {
  const here = context()
  const look = lookKey()
  const known = new Map((look === shown.look ? shown.drawn : []).map((one) => [one.id, one]))

  let changed = false
  let atEnd = false
  const drawn = viewHistory(history, from, here, to).map((view): DrawnMessage => {
    const { id = '' } = view.message
    const facts = factsOf(view)
    const before = known.get(id)
    if (before && equal(before.facts, facts)) {
      known.delete(id)
      atEnd = arriving
      return before
    }
    changed = true
    return drawMessage(view, here.look, { rises: atEnd && !before })
  })

  const kept = new Set(drawn)
  const gone = shown.drawn.filter((one) => !kept.has(one))
  const focused = gone.find((one) => rowOf(one).contains(document.activeElement))
  takeAway(gone)
  place(drawn)
  shown = { history, from, to, look, drawn }
  placeLiveReply()
  if (opened && !kept.has(opened)) openMessage(drawn.find(({ id }) => id === opened?.id))
  const redrawn = focused && drawn.find(({ id }) => id === focused.id)
  if (redrawn) rowOf(redrawn).focus({ preventScroll: true })
  markNewest(listElement())
  drawLoadButtons()
  refreshEmptyState()
  return changed || gone.length > 0
}

/** Draws so many messages more; the answer puts them above those that are shown. */
export const drawEarlier = (count: number): { rows: HTMLElement[]; show(): void } => {
  const { history, from: shownFrom, look, drawn } = shown
  const from = Math.max(0, shownFrom - count)
  const here = context()
  const above = viewHistory(history, from, here, shownFrom).map((view) => drawMessage(view, here.look))
  return {
    rows: above.flatMap(({ elements }) => elements),
    show() {
      const [first] = shown.drawn
      // Another chat may have as many messages.
      if (shown.from !== shownFrom || shown.look !== look || first !== drawn[0]) return
      // The first message that was shown may lose its time, now that it has one before it.
      const [view] = viewHistory(history, from, here, shownFrom + 1).slice(above.length)
      if (first?.view.label && view?.message.id === first.id && !view.label) {
        first.elements.shift()!.remove()
        Object.assign(first, { view, facts: factsOf(view) })
      }
      place(above)
      shown = { ...shown, from, drawn: [...above, ...shown.drawn] }
      drawLoadButtons()
    },
  }
}

export const emptyList = (): void => {
  shown = { history: EMPTY, from: 0, to: 0, look: '', drawn: [] }
  openMessage()
  listElement().textContent = ''
  drawLoadButtons()
  refreshEmptyState()
}

export const showNewest = (): void => {
  const { history } = shown
  if (!showsNewest()) showHistory(history, Math.max(0, history.messages.length - HISTORY_PAGE_SIZE))
}

/** Whether rows stand there that are not stored yet. */
export const hasUnstoredRows = (): boolean => unstoredRows().length > 0

/** What is added here was asked for by the user, so the chat goes to it. */
const append = (rows: HTMLElement[]): void => {
  openMessage()
  showNewest()
  listElement().append(...rows)
  const reply = shownReply()
  if (reply && mayBeginAnew(reply)) placeLiveReply()
  rows.forEach(markContinued)
  markNewest(listElement())
  refreshEmptyState()
  stickToBottom()
}

/** Shows a message of the user before it is stored. */
export const appendMessage = (message: ShownMessage): HTMLElement => {
  const here = context()
  // The newest stored messages decide whether a time stands above it.
  const messages = [
    ...shown.history.messages.slice(-5),
    { id: '', conversationId: '', characterId: '', createdAt: 0, ...message },
  ]
  const [view] = viewHistory({ messages, branchPoints: {} }, 0, here).slice(-1)
  const rows = rowsOf({ ...view!, version: undefined }, here.look)
  append(rows)
  return rows[rows.length - 1]!
}

/** Shows that a reply is coming; its row is drawn again as the reply grows. One that has to wait is shown in its turn. */
export const appendTyping = (): HTMLElement => {
  const row = typingRow(chatLook())
  if (!shownReply()) append([row])
  return row
}

/** A line of something that happened just now. */
export const appendEventLine = (text: string): HTMLElement => {
  const line = eventLine(text)
  append([line])
  return line
}
