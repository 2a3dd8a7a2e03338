import { agent } from '../../../ui/agent'
import { selectElement, writeAttribute, writeClass } from '../../../ui/elements'
import { phone } from '../../../ui/phone'
import type { ChatLook } from '../../chat-look-rules'
import { eventText, type History, viewHistory } from '../../history-view-rules'
import type { MessageView, ShownMessage } from '../../types'
import { chatState, isReplyShown } from '../chat-state'
import { scrollChatToEnd, stickToBottom } from '../scroll'
import { chatLook } from './chat-look'
import { eventLine, messageRow, timeDivider, typingRow } from './message-row'

interface DrawnMessage {
  id: string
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
let shown = { history: EMPTY, from: 0, look: '', drawn: [] as DrawnMessage[] }

export const shownHistory = (): { history: History; from: number } => shown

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

const draw = (view: MessageView, look: ChatLook): HTMLElement[] => {
  const { message, label } = view
  if (message.event) return [eventLine(eventText(message.eventLabel), message.id)]
  const row = messageRow(view, look)
  return label ? [timeDivider(look.isImsgBlack ? 'idate' : 'wx-time', label), row] : [row]
}

/** A second row of the same side stands closer to the first. */
const markContinued = (row: Element): void => {
  if (!row.classList.contains('msg')) return
  const before = row.previousElementSibling?.classList
  writeClass(row, 'cont', !!before?.contains('msg') && before.contains('me') === row.classList.contains('me'))
}

/** The newest message of each side shows its time. */
const markNewest = (): void => {
  const rows = [...listElement().children].reverse()
  for (const side of ['me', 'ai']) {
    const newest = rows.find(({ classList }) => classList.contains('msg') && classList.contains(side))
    for (const row of listElement().querySelectorAll(`.newest.${side}`)) writeClass(row, 'newest', row === newest)
    if (newest) writeClass(newest, 'newest', true)
  }
}

/** Puts the rows in their order; those that stand right already are not touched. */
const place = (rows: HTMLElement[]): void => {
  const list = listElement()
  let next = list.firstElementChild
  for (const row of rows) {
    if (row === next) next = next.nextElementSibling
    else list.insertBefore(row, next)
  }
}

const refreshEmptyState = (): void =>
  writeAttribute(selectElement('#empty')!, 'hidden', listElement().firstElementChild ? '' : null)

const unstoredRows = (): Element[] => {
  const stored = new Set<Element>(shown.drawn.flatMap(({ elements }) => elements))
  return [...listElement().children].filter((row) => !stored.has(row))
}

/**
 * What was said meanwhile is stored now; only a reply that is still being written keeps its bubble.
 * True when there were such rows.
 */
export const dropUnstoredRows = (): boolean => {
  const rows = unstoredRows()
  for (const row of rows) row.remove()
  const { reply } = chatState
  if (reply?.bubble && isReplyShown(reply)) listElement().append(reply.bubble)
  return rows.length > 0
}

/**
 * Shows the stored chat from that message on; the answer tells whether anything had to be drawn.
 * `arriving`: what is new at the end rises into its place.
 */
export const showHistory = (history: History, from: number, { arriving = false } = {}): boolean => {
  const { character } = agent().getSettings()
  const here = context()
  const avatars = document.body.classList.contains('chat-avatars-on') ? [character.avatar, character.userAvatar] : []
  const look = [here.look.key, ...avatars].join('\n')
  const known = new Map((look === shown.look ? shown.drawn : []).map((one) => [one.id, one]))

  let changed = false
  let animate = false
  const drawn = viewHistory(history, from, here).map((view): DrawnMessage => {
    const { id = '' } = view.message
    const facts = factsOf(view)
    const before = known.get(id)
    if (before && equal(before.facts, facts)) {
      known.delete(id)
      animate = arriving
      return before
    }
    changed = true
    const elements = draw(view, here.look)
    if (!animate || before) for (const element of elements) element.classList.add('no-rise')
    return { id, facts, elements }
  })

  const kept = new Set(drawn)
  for (const old of shown.drawn) {
    if (kept.has(old)) continue
    changed = true
    for (const element of old.elements) element.remove()
  }
  const rows = drawn.flatMap(({ elements }) => elements)
  place(rows)
  rows.forEach(markContinued)
  shown = { history, from, look, drawn }
  markNewest()

  const earlier = selectElement('#chat-load-earlier')!
  earlier.textContent = `加载更早的消息（还有 ${from} 条）`
  writeAttribute(earlier, 'hidden', from > 0 ? null : '')
  refreshEmptyState()
  return changed
}

export const emptyList = (): void => {
  shown = { history: EMPTY, from: 0, look: '', drawn: [] }
  listElement().textContent = ''
  writeAttribute(selectElement('#chat-load-earlier')!, 'hidden', '')
  refreshEmptyState()
}

const append = (rows: HTMLElement[]): void => {
  listElement().append(...rows)
  rows.forEach(markContinued)
  refreshEmptyState()
}

/** Shows a message of the user before it is stored, and goes to it. */
export const appendMessage = (message: ShownMessage): HTMLElement => {
  const here = context()
  // The newest stored messages decide whether a time stands above it.
  const messages = [
    ...shown.history.messages.slice(-5),
    { id: '', conversationId: '', characterId: '', createdAt: 0, ...message },
  ]
  const [view] = viewHistory({ messages, branchPoints: {} }, 0, here).slice(-1)
  const rows = draw({ ...view!, version: undefined }, here.look)
  append(rows)
  markNewest()
  stickToBottom()
  return rows[rows.length - 1]!
}

/** Shows that a reply is coming; its row is drawn again as the reply grows. */
export const appendTyping = (): HTMLElement => {
  const row = typingRow(chatLook())
  append([row])
  scrollChatToEnd()
  return row
}

/** A line of something that happened just now. */
export const appendEventLine = (text: string): HTMLElement => {
  const line = eventLine(text)
  append([line])
  scrollChatToEnd()
  return line
}
