import type { Runtime } from '#src/runtime/runtime'
import type { ProviderConfig } from '#src/runtime/types'
import { HISTORY_MAX_TOKENS, historyWindow } from '../history/history-window-rules'
import { estimateContextTokens } from '../history/token-rules'
import {
  contextWindowFor,
  leastForMessages,
  mostForMemory,
  roomForMessages,
  type TalkSize,
  totalTokens,
} from '../summary/compaction-rules'
import type { CallMessage, ToolContext } from '../types'

export interface BriefingRequest {
  context: ToolContext
  provider: ProviderConfig
  /** The newest last. */
  messages: CallMessage[]
  talk: TalkSize
  /** The tools of the turn, by name. */
  offered: string[]
  promptWith(toolNames: string[], memoryTokens: number): string
}

/** What a role is told before the messages. */
export interface Briefing {
  toolNames: string[]
  system: string
  /** Of both. */
  tokens: number
  /** What its memory may take of them. */
  memoryTokens: number
}

/** A model that reads so much is told all there is, however long the talk. */
const AMPLE_WINDOW = 64_000

/** The tools that matter now, the most needed first, and how many of them the newest message itself asks for. */
const neededTools = (rt: Runtime, { context, messages, offered }: BriefingRequest) => {
  const neededFor = (said: CallMessage[]) => rt.toolList.neededToolNames(said, context)
  const usual = neededFor([])
  const asked = neededFor(messages.slice(-1)).filter((name) => !usual.includes(name))
  const needed = [...new Set([...asked, ...neededFor(messages)])].filter((name) => offered.includes(name))
  return { needed, asked: needed.filter((name) => asked.includes(name)).length }
}

/**
 * Shares out what the model reads. Behind the reply and who the role is come the tools that the newest message asks for,
 * then the newest messages with what they are about, then the other tools that matter now. What is left goes to the
 * messages that no summary holds yet, and then to the memory, which keeps an eighth of it all. Where there is room for a
 * long talk beside everything, every tool comes along.
 */
export const briefRole = (rt: Runtime, request: BriefingRequest, sentTokens?: number): Briefing => {
  const { provider, messages, talk, offered, promptWith } = request
  const briefWith = (toolNames: string[], memoryTokens: number): Briefing => {
    const system = promptWith(toolNames, memoryTokens)
    const tokens = estimateContextTokens(system) + rt.toolList.tokensOf(toolNames)
    return { toolNames, system, tokens, memoryTokens }
  }
  const roomBeside = (toolNames: string[], memoryTokens: number) =>
    roomForMessages(provider, briefWith(toolNames, memoryTokens).tokens)

  const isAmple = contextWindowFor(provider) >= AMPLE_WINDOW
  const mostMemory = mostForMemory(provider)
  const whole = briefWith(offered, mostMemory)
  const longTalk = Math.max(HISTORY_MAX_TOKENS, isAmple ? talk.told : talk.most)
  if (roomForMessages(provider, whole.tokens) >= longTalk) return whole

  const leastMemory = mostMemory / 4
  const leastTalk = leastForMessages(provider)
  const newest = sentTokens ?? talk.told + totalTokens(historyWindow(messages, rt.phone.platform, leastTalk))
  const { needed, asked } = neededTools(rt, request)
  const fits = (count: number) =>
    roomBeside(needed.slice(0, count), leastMemory) >= (count > asked ? newest : totalTokens(messages.slice(-1)))
  let [fit, tooMany] = [0, needed.length + 1]
  for (let count = needed.length; tooMany - fit > 1; count = (fit + tooMany) >> 1) {
    if (fits(count)) fit = count
    else tooMany = count
  }
  const names = needed.slice(0, fit)

  const free = roomBeside(names, 0)
  const least = roomBeside(names, leastMemory) >= newest ? leastMemory : Math.max(0, free - newest)
  const left = free - (sentTokens ?? (isAmple ? Math.max(talk.told, leastTalk) : talk.open))
  // In steps: services read a request that begins like the last one for less.
  return briefWith(names, Math.max(least, Math.min(mostMemory, left - (left % leastMemory))))
}
