import { chatViewMessages } from '#src/agent/history/history-window-rules'
import { isDuplicateReply } from '#src/agent/reply/repeated-sentence-rules'
import { type BranchPoint, type ChatMessage, ROOT_ANCHOR } from '#src/agent/types'
import type { PlatformName } from '#src/platform/types'
import { ANSWERED, CONNECTED } from '#src/voice/call/talk-rules'
import type { MessageView, ReplyVersion } from '../types'
import type { ChatLook } from './chat-look-rules'
import { dayLabel, imsgTimeLabel, sameDay, wxTimeLabel } from './time-label-rules'

const MINUTE = 60_000

export interface History {
  messages: readonly ChatMessage[]
  branchPoints: Record<string, BranchPoint>
}

export interface HistoryContext {
  look: ChatLook
  platform: PlatformName
  now: number
  /** The ids of the pinned messages. */
  pinned: Set<string>
}

/** Where the versions of a message are kept: a user message and its answer are paged together. */
const versionOf = ({ messages, branchPoints }: History, at: number): ReplyVersion | undefined => {
  const isAnswer = messages[at]!.role === 'assistant' && messages[at - 1]?.role === 'user'
  for (let before = at - 1; ; before -= 1) {
    const anchorKey = messages[before]?.id || ROOT_ANCHOR
    const point = branchPoints[anchorKey]
    if (point && point.versions.length > 1) {
      return { anchorKey, index: point.activeIndex, count: point.versions.length }
    }
    // An event has no pager of its own.
    if (!messages[before]?.event && !(isAnswer && before === at - 1)) return undefined
  }
}

/** The time above a message, when enough of it has passed since the one before. */
const labelOf = (
  { createdAt }: ChatMessage,
  before: ChatMessage | undefined,
  beforeShown: number | undefined,
  { look, platform, now }: HistoryContext,
): string | undefined => {
  if (!createdAt) return undefined
  if (look.isWeChatTheme) {
    const close = before?.createdAt && sameDay(before.createdAt, createdAt) && createdAt - before.createdAt < 5 * MINUTE
    return close ? undefined : wxTimeLabel(createdAt, now)
  }
  if (!look.isImsgBlack) return undefined
  if (platform === 'ios') {
    return beforeShown && createdAt - beforeShown <= 15 * MINUTE ? undefined : imsgTimeLabel(createdAt, now)
  }
  return beforeShown && sameDay(beforeShown, createdAt) ? undefined : dayLabel(createdAt, now)
}

/** What is shown of a chat, from one message up to another. */
export const viewHistory = (
  history: History,
  from: number,
  context: HistoryContext,
  to = history.messages.length,
): MessageView[] => {
  const { messages } = history
  let lastReply = messages.length - 1
  while (lastReply >= 0 && messages[lastReply]!.role !== 'assistant') lastReply -= 1

  const views: MessageView[] = []
  let shownAt: number | undefined
  for (let at = from; at < to; at += 1) {
    const message = messages[at]!
    if (message.event) {
      const isConnected = message.eventLabel === ANSWERED && messages[at + 1]?.role === 'assistant'
      views.push({ message: isConnected ? { ...message, eventLabel: CONNECTED } : message })
      continue
    }
    if (context.platform !== 'web' && isDuplicateReply(messages[at - 1], message)) continue
    views.push({
      message,
      label: labelOf(message, messages[at - 1], shownAt, context),
      readStatus: message.role === 'user' ? (at < lastReply ? 'read' : 'delivered') : undefined,
      version: versionOf(history, at),
      pinned: context.pinned.has(message.id),
    })
    shownAt = message.createdAt || shownAt
  }
  return views
}

/** How many messages there are from the user's next word on: another answer takes them out of the chat. */
export const countLater = (messages: readonly ChatMessage[], at: number): number => {
  const next = messages.findIndex(({ role }, index) => index > at && role === 'user')
  return next < 0 ? 0 : messages.length - next
}

/** The words of something that happened. */
export const eventText = (label = ''): string => {
  const text = label.replace(/[⚡\s]+/g, ' ').trim()
  return text.includes('主动想你') ? '主动消息' : text || '系统事件'
}

/** The words of a message as the chat shows them; none where it shows no such message. */
export const shownWords = (message: ChatMessage, platform: PlatformName): string | undefined => {
  // What the model reads of an event is not for the eyes.
  if (message.event) return eventText(message.eventLabel)
  return platform === 'web' ? message.content : chatViewMessages([message])[0]?.content
}

/** What stands for a message outside its chat; empty when there is nothing to see of it. */
export const messageLine = (message: ChatMessage, platform: PlatformName): string => {
  const words = shownWords(message, platform)
  return words?.trim() || (words !== undefined && message.image ? '[图片]' : '')
}
