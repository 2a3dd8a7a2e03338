import type { Runtime } from '#src/runtime/runtime'
import type { ProviderConfig } from '#src/runtime/types'
import { HISTORY_MAX_TOKENS, historyWindow } from '../history/history-window-rules'
import { estimateContextTokens } from '../history/token-rules'
import { contextWindowFor, mostForMemory } from '../model/context-window-rules'
import { leastForMessages, type OpenTalk, roomForMessages, totalTokens } from '../summary/compaction-rules'
import type { CallMessage, ToolContext } from '../types'

export interface BriefingRequest {
  context: ToolContext
  provider: ProviderConfig
  /** The newest last. */
  messages: CallMessage[]
  /** What is sent of the chat, where that is more than the messages. */
  talk?: OpenTalk
  /** The tools of the turn, by name. */
  offered: string[]
  promptWith(toolNames: string[], memoryTokens: number): string
}

/** What a role is told before the messages. */
interface Briefing {
  toolNames: string[]
  system: string
  /** Of both. */
  tokens: number
  /** What its memory may take of them. */
  memoryTokens: number
}

/** The largest count that fits, when every smaller one does too. */
const mostThatFit = (most: number, fits: (count: number) => boolean): number => {
  let [fit, tooMany] = [0, most + 1]
  for (let count = most; tooMany - fit > 1; count = (fit + tooMany) >> 1) {
    if (fits(count)) fit = count
    else tooMany = count
  }
  return fit
}

/** From here on a role is told all that it remembers, however long the talk. */
const AMPLE_WINDOW = 64_000

/**
 * Shares out what the model reads. Where there is room for a long talk beside everything, every tool comes along, and all
 * of the memory. Else, behind the reply and who the role is, come
 * 1. the tools that the newest message asks for,
 * 2. the newest messages with what they are about,
 * 3. an eighth of it all for the memory, and the other tools that matter now,
 * 4. the messages that no summary holds yet,
 * 5. the rest of the memory.
 */
export const briefRole = (rt: Runtime, request: BriefingRequest): Briefing => {
  const { context, provider, messages, offered, promptWith, talk = { summary: '', messages } } = request
  const briefWith = (toolNames: string[], memoryTokens: number): Briefing => {
    const system = promptWith(toolNames, memoryTokens)
    const tokens = estimateContextTokens(system) + rt.toolList.tokensOf(toolNames)
    return { toolNames, system, tokens, memoryTokens }
  }
  const roomBeside = ({ tokens }: Briefing) => roomForMessages(provider, tokens)

  const leastTalk = leastForMessages(provider)
  const summaryTokens = estimateContextTokens(talk.summary)
  const newestTokens = summaryTokens + totalTokens(historyWindow(messages, rt.phone.platform, leastTalk))
  const isAmple = contextWindowFor(provider) >= AMPLE_WINDOW
  const openTokens = isAmple ? Math.max(summaryTokens, leastTalk) : summaryTokens + totalTokens(talk.messages)

  const mostMemory = mostForMemory(provider)
  const whole = briefWith(offered, mostMemory)
  if (roomBeside(whole) >= Math.max(HISTORY_MAX_TOKENS, openTokens)) return whole

  const neededFor = (said: CallMessage[]) =>
    rt.toolList.neededToolNames(said, context).filter((name) => offered.includes(name))
  const newest = messages.slice(-1)
  const usual = neededFor([])
  const asked = neededFor(newest).filter((name) => !usual.includes(name))
  const needed = [...new Set([...asked, ...neededFor(messages)])]
  const leastMemory = mostMemory / 4
  const count = mostThatFit(needed.length, (count) => {
    const names = needed.slice(0, count)
    return count > asked.length
      ? roomBeside(briefWith(names, leastMemory)) >= newestTokens
      : roomBeside(briefWith(names, 0)) >= summaryTokens + totalTokens(newest)
  })
  const toolNames = needed.slice(0, count)

  const room = roomBeside(briefWith(toolNames, 0))
  const memory = Math.max(0, Math.min(leastMemory, room - newestTokens), Math.min(mostMemory, room - openTokens))
  // In steps: services read a request that begins like the last one for less.
  return briefWith(toolNames, memory > leastMemory ? memory - (memory % leastMemory) : memory)
}
