import type { Runtime } from '#src/runtime/runtime'
import type { ProviderConfig } from '#src/runtime/types'
import { HISTORY_MAX_TOKENS } from '../history/history-window-rules'
import { estimateContextTokens } from '../history/token-rules'
import { roomForMessages } from '../summary/compaction-rules'
import type { CallMessage, ToolContext } from '../types'

export interface BriefingRequest {
  context: ToolContext
  messages: CallMessage[]
  provider: ProviderConfig
  /** The tools of the turn, by name. */
  offered: string[]
  promptWith(toolNames: string[]): string
}

/** What a role is told before the messages. */
export interface Briefing {
  toolNames: string[]
  system: string
  /** Of both. */
  tokens: number
}

export const briefRole = (rt: Runtime, request: BriefingRequest): Briefing => {
  const { context, messages, provider, offered, promptWith } = request
  const briefWith = (toolNames: string[]): Briefing => {
    const system = promptWith(toolNames)
    return { toolNames, system, tokens: estimateContextTokens(system) + rt.toolList.tokensOf(toolNames) }
  }
  const briefing = briefWith(offered)
  if (roomForMessages(provider, briefing.tokens) >= HISTORY_MAX_TOKENS) return briefing
  const needed = rt.toolList.neededToolNames(messages, context)
  return briefWith(offered.filter((name) => needed.includes(name)))
}
