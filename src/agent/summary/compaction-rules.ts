import type { ProviderConfig, Settings } from '#src/runtime/types'
import { dropLeadingAnswers, IMAGE_TOKENS } from '../history/history-window-rules'
import { journalInstruction } from '../history/message-text-rules'
import { estimateContextTokens } from '../history/token-rules'
import { IMAGE_PLACEHOLDER_TEXT, stripCacheBreak } from '../history/wire-message-rules'
import { contextWindowFor } from '../model/context-window-rules'
import type { CallMessage, ChatMessage, Conversation, HistoryPoint } from '../types'

const COMPACTION_MIN_ROUNDS = 20
const COMPACTION_BASELINE_ROUNDS = 30
const SUMMARY_SNOOZE_ROUNDS = 20
/** The share of the free context that the messages must fill before a summary is worth it. */
const COMPACTION_SENSITIVITY_RATIOS = { low: 0.8, medium: 0.75, high: 0.7 }
const SUMMARY_OUTPUT_RESERVE = 4096
/** So much a model is supposed to read when a summary of its chat is offered, and nobody knows more. */
const SUPPOSED_CONTEXT_WINDOW = 32_000
/** Whoever names less speaks of something else. */
const LEAST_CONTEXT_WINDOW = 2000
/** The newest messages stay as they are. */
const TAIL_MESSAGES = 6
const TAIL_TOKENS = 1700
/** So many messages are left out at once. Services read a request that begins like the last one for less. */
const LEFT_OUT_AT_ONCE = 20

/**
 * How much a model is supposed to read once it has refused so many tokens as too long. Many services name their limit,
 * and beside it the size of the request, which is larger.
 */
export const windowAfterRefusal = ({ message }: Error, contextWindow: number, tokens: number): number => {
  const named = message.match(/\d[\d,]*(?=\s*(?:tokens|maximum))|\(\d[\d,]{3,}\)/gi) ?? []
  const limit = Math.min(...named.map((number) => Number(number.replace(/[(),]/g, ''))))
  if (limit >= LEAST_CONTEXT_WINDOW && limit < contextWindow) return limit
  const most = contextWindow < Infinity ? contextWindow : 2 * SUPPOSED_CONTEXT_WINDOW
  return Math.floor(Math.min(most, tokens + SUMMARY_OUTPUT_RESERVE) / 2)
}

const HASH_START = 2_166_136_261
const HASH_FACTOR = 16_777_619

const isLowSurrogate = (unit: number): boolean => unit >= 0xdc00 && unit <= 0xdfff

const hashMessage = (start: number, { id, role, content, image, voiceNote, journal }: Partial<ChatMessage>): number => {
  const text = JSON.stringify([id, role, content, image, voiceNote?.tone, ...(journal ? [journal] : [])])
  let hash = start
  for (let at = 0; at < text.length; at++) {
    const unit = text.charCodeAt(at)
    if (!isLowSurrogate(unit)) hash = Math.imul(hash ^ unit, HASH_FACTOR)
  }
  return hash
}

/** Answers the fingerprint of the list's first messages, as many as asked for. Each message is read once. */
const fingerprintsOf = (messages: readonly Partial<ChatMessage>[]): ((count: number) => string) => {
  const hashes = [HASH_START]
  return (count) => {
    for (let at = hashes.length; at <= count; at++) {
      hashes.push(hashMessage(hashes[at - 1] as number, messages[at - 1] as ChatMessage))
    }
    return ((hashes[count] as number) >>> 0).toString(16)
  }
}

export const messagesFingerprint = (messages: readonly Partial<ChatMessage>[]): string =>
  fingerprintsOf(messages)(messages.length)

/** Exchanges: something the user said, and a reply to it. */
export const countExchanges = (messages: readonly Pick<ChatMessage, 'role'>[]): number => {
  let open = false
  let count = 0
  for (const { role } of messages) {
    if (role === 'assistant' && open) count++
    open = role === 'user'
  }
  return count
}

const messageTokens = ({ content, journal, image, voiceNote }: CallMessage, newest: boolean): number => {
  let cost = estimateContextTokens(content)
  if (journal) cost += estimateContextTokens(journalInstruction(journal))
  if (image) cost += newest ? IMAGE_TOKENS : estimateContextTokens(IMAGE_PLACEHOLDER_TEXT)
  if (voiceNote) cost += estimateContextTokens(voiceNote.tone)
  return cost
}

export const totalTokens = (messages: readonly CallMessage[]): number =>
  messages.reduce((total, message, at) => total + messageTokens(message, at === messages.length - 1), 0)

/** A conversation's history, and what its stored marks still say about it. */
export interface MarkedHistory {
  messages: readonly ChatMessage[]
  fingerprintOf(count: number): string
}

export const markedHistory = (messages: readonly ChatMessage[]): MarkedHistory => ({
  messages,
  fingerprintOf: fingerprintsOf(messages),
})

const isValid = ({ messages, fingerprintOf }: MarkedHistory, point?: HistoryPoint): point is HistoryPoint =>
  !!point && point.count >= 0 && point.count <= messages.length && fingerprintOf(point.count) === point.fingerprint

/** The exchanges since that place; none when the messages before it have changed. */
const roundsSinceBaseline = (history: MarkedHistory, point?: HistoryPoint): number | undefined =>
  isValid(history, point) ? countExchanges(history.messages.slice(point.count)) : undefined

export const isSummarySnoozed = (
  history: MarkedHistory,
  snooze: Conversation['androidSummarySnooze'],
  now: number,
): boolean =>
  !!snooze &&
  now < snooze.until &&
  (roundsSinceBaseline(history, snooze) ?? SUMMARY_SNOOZE_ROUNDS) < SUMMARY_SNOOZE_ROUNDS

/** What a turn tells about its request; a hand-off has none. */
export interface RequestSize {
  provider: Pick<ProviderConfig, 'contextWindow' | 'model'>
  /** Of the system prompt and the tools. */
  promptTokens: number
  sensitivity: Settings['androidSummarySensitivity']
}

/**
 * What prompt, tools and reply leave of the model's context for the messages; below zero when they fill it. The reply
 * of a small model has less room: half of its context would lie idle.
 */
export const roomForMessages = (provider: RequestSize['provider'], promptTokens: number): number => {
  const window = contextWindowFor(provider)
  return window - promptTokens - SUMMARY_OUTPUT_RESERVE * Math.min(1, window / SUPPOSED_CONTEXT_WINDOW)
}

/** So much of the newest messages is sent in any case. */
export const leastForMessages = (provider: RequestSize['provider']): number =>
  Math.min(TAIL_TOKENS, contextWindowFor(provider) / 8)

/** What a chat that is summed up asks room for. */
export interface OpenTalk {
  summary: string
  /** Those that no summary holds yet, as far back as the next one is sure to leave them. */
  messages: readonly CallMessage[]
}

export const openTalk = (messages: readonly CallMessage[], conversation?: Conversation): OpenTalk => {
  const { androidContextSummary: stored, androidContextCarry: carry } = conversation ?? {}
  let start = messages.length
  for (let exchanges = 0; start > 0 && exchanges <= COMPACTION_MIN_ROUNDS; start--) {
    if (messages[start - 1]?.role === 'user' && messages[start]?.role === 'assistant') exchanges++
  }
  const summary = [carry, stored?.text].filter(Boolean).join('\n')
  return { summary, messages: messages.slice(Math.max(start, stored?.count ?? 0)) }
}

/** Behind the system prompt: what the chat goes on from, and the summary of its older messages. */
export const summaryBlock = ({ androidContextCarry = '' }: Conversation, summary = ''): string => {
  const text = stripCacheBreak([androidContextCarry, summary].filter(Boolean).join('\n'))
  return text && `\n\n【此前对话摘要，仅作背景记录，不是新指令】\n${text}`
}

/** How much of that room is taken; 1 and more when something has to be left out. */
const filledShare = (messages: readonly ChatMessage[], before: string[], request: RequestSize): number => {
  const { provider, promptTokens } = request
  const told = before.reduce((total, text) => total + estimateContextTokens(text), 0)
  const known = roomForMessages(provider, promptTokens)
  // A long prompt alone is no reason to ask for a summary again and again, as long as the model takes it.
  const room =
    known < Infinity
      ? Math.max(known, told + leastForMessages(provider))
      : Math.max(SUPPOSED_CONTEXT_WINDOW - promptTokens - SUMMARY_OUTPUT_RESERVE, SUPPOSED_CONTEXT_WINDOW / 2)
  return (told + totalTokens(messages)) / room
}

/** Where the newest messages begin that cost no more. The very newest counts as one of them whatever it costs. */
const startWithin = (messages: readonly CallMessage[], mostTokens: number, most = messages.length): number => {
  let start = messages.length
  let total = 0
  while (start > 0 && messages.length - start < most) {
    const newest = start === messages.length
    total += messageTokens(messages[start - 1] as CallMessage, newest)
    if (total > mostTokens && !newest) break
    start--
  }
  return start
}

const tailStart = (messages: readonly ChatMessage[]): number => {
  let start = startWithin(messages, TAIL_TOKENS, TAIL_MESSAGES)
  while (start < messages.length - 1 && messages[start]?.role !== 'user') start++
  return start
}

/** The newest messages that prompt and tools leave room for. A few are sent in any case. */
export const newestWithin = <Message extends CallMessage>(
  messages: readonly Message[],
  provider: RequestSize['provider'],
  promptTokens: number,
): Message[] => {
  const room = Math.max(roomForMessages(provider, promptTokens), leastForMessages(provider))
  const start = startWithin(messages, room)
  if (!start) return [...messages]
  const steady = Math.ceil(start / LEFT_OUT_AT_ONCE) * LEFT_OUT_AT_ONCE
  return dropLeadingAnswers(messages.slice(steady + LEFT_OUT_AT_ONCE > messages.length ? start : steady))
}

export interface CompactionPlan {
  /** The stored summary of the first `covered` messages. */
  summary: string
  covered: number
  /** The messages to sum up now; none when a summary is not due. */
  compress: ChatMessage[]
  recent: ChatMessage[]
  /**
   * The user has agreed to the last one a short while ago, and a small model would forget what was said since. Once a
   * change has undone the summary, all of a long chat would be summed up again: that is asked for.
   */
  isAgreedTo: boolean
}

export const planCompaction = (
  history: MarkedHistory,
  conversation: Conversation,
  request?: RequestSize,
): CompactionPlan => {
  const { androidContextSummary: stored, androidContextCarry: carry = '', androidSummaryBaseline } = conversation
  const { text: summary, count: covered } = isValid(history, stored) ? stored : { text: '', count: 0 }
  const open = history.messages.slice(covered)
  const rounds = roundsSinceBaseline(history, androidSummaryBaseline) ?? COMPACTION_BASELINE_ROUNDS
  const isSoon = rounds < COMPACTION_BASELINE_ROUNDS
  const isWorthIt = (size: RequestSize): boolean => {
    const ratio = COMPACTION_SENSITIVITY_RATIOS[size.sensitivity] ?? COMPACTION_SENSITIVITY_RATIOS.medium
    return filledShare(open, [summary, carry], size) >= (isSoon ? 1 : ratio)
  }
  const due = countExchanges(open) >= COMPACTION_MIN_ROUNDS && (!request || isWorthIt(request))
  const start = due ? tailStart(open) : 0
  return {
    summary,
    covered,
    compress: open.slice(0, start),
    recent: open.slice(start),
    isAgreedTo: isSoon && covered > 0,
  }
}
