import type { Runtime } from '#src/runtime/runtime'
import type { ProviderConfig } from '#src/runtime/types'
import { HISTORY_MAX_TOKENS } from '../history/history-window-rules'
import { estimateContextTokens } from '../history/token-rules'
import { contextWindowFor, roomForMessages, TAIL_TOKENS } from '../summary/compaction-rules'
import type { CallMessage, ToolContext } from '../types'

export interface BriefingRequest {
  context: ToolContext
  messages: CallMessage[]
  provider: ProviderConfig
  /** The tools of the turn, by name. */
  offered: string[]
  promptWith(toolNames: string[], provider?: ProviderConfig): string
  /** What comes behind the prompt, a summary of the chat. */
  moreTokens?: number
}

/** What a role is told before the messages. */
export interface Briefing {
  toolNames: string[]
  system: string
  /** Of both. */
  tokens: number
}

export const briefRole = (rt: Runtime, request: BriefingRequest): Briefing => {
  const { context, messages, provider, offered, promptWith, moreTokens = 0 } = request
  const briefWith = (toolNames: string[], of = provider): Briefing => {
    const system = promptWith(toolNames, of)
    return { toolNames, system, tokens: estimateContextTokens(system) + rt.toolList.tokensOf(toolNames) }
  }
  const leavesRoom = ({ tokens }: Briefing, room: number) => roomForMessages(provider, tokens + moreTokens) >= room
  const whole = briefWith(offered)
  if (leavesRoom(whole, HISTORY_MAX_TOKENS)) return whole
  const needed = rt.toolList.neededToolNames(messages, context)
  const names = needed.filter((name) => offered.includes(name))
  const briefing = briefWith(names)
  if (leavesRoom(briefing, TAIL_TOKENS)) return briefing
  // A role that can do nothing is worse than one that has forgotten some of its days.
  const forgetful = { ...provider, contextWindow: contextWindowFor(provider) / 4 }
  for (let count = names.length; count > 0; count--) {
    const shorter = briefWith(names.slice(0, count), forgetful)
    if (leavesRoom(shorter, 0)) return shorter
  }
  return briefWith([])
}
