import type { Runtime } from '#src/runtime/runtime'
import type { ProviderConfig } from '#src/runtime/types'
import { endWithUser } from '../history/history-window-rules'
import { estimateContextTokens } from '../history/token-rules'
import { contextWindowFor } from '../model/context-window-rules'
import type { Models } from '../model/model-calls'
import { type BriefingRequest, briefRole } from '../prompt/briefing'
import type { CompactHistory } from '../summary/compact-history'
import { newestWithin, windowAfterRefusal } from '../summary/compaction-rules'
import { isTooLong } from '../summary/summary-error-rules'
import type { ModelCallOptions, ModelReply, ToolExecution } from '../types'

/** What a role is asked. All that depends on how much its model reads is made anew for each request. */
export interface RoleQuestion extends BriefingRequest {
  /** What is sent in place of the messages, and of a summary behind the prompt. */
  compact?(provider: ProviderConfig, promptTokens: number): Promise<CompactHistory>
  toolExecutions: ToolExecution[]
  ask: Models['askModel']
  options: ModelCallOptions
}

/** Has room for who the role is, and for hardly more than the newest message. */
const SMALLEST_WINDOW = 1000

/**
 * Asks a role with ever smaller requests while its service finds them too long: first with all that the model is known
 * to read, then with what the refusal leaves, at last with next to nothing. Once a tool has run, nothing is asked again.
 */
export const askWithRoom = async (rt: Runtime, question: RoleQuestion): Promise<ModelReply> => {
  const { context, provider, messages, promptWith, compact, toolExecutions, ask, options } = question

  const prepare = async (known: ProviderConfig) => {
    const briefing = briefRole(rt, { ...question, provider: known })
    const { system, toolNames: enabledToolNames, tokens, memoryTokens } = briefing
    const { history, prompt } = compact
      ? await compact(known, tokens)
      : { history: newestWithin(messages, known, tokens), prompt: '' }
    const systemWithoutTools = () => promptWith([], memoryTokens) + prompt
    const own = { ...context, provider, toolExecutions, enabledToolNames, systemWithoutTools }
    return {
      memoryTokens,
      tokens: tokens + estimateContextTokens(history.map(({ content }) => content).join('\n')),
      send: () => ask(system + prompt, endWithUser(history), context.conversationId, { ...options, ...own }),
    }
  }

  const found = rt.contextWindows.found(provider)
  let known = rt.contextWindows.withFound(provider)
  let refused = { tokens: Infinity, error: undefined as unknown }
  const isGuess = rt.contextWindows.isGuess(provider)
  for (const isLast of isGuess ? [false, true] : [false, false, true]) {
    const { memoryTokens, tokens, send } = await prepare(
      isLast ? { ...provider, contextWindow: SMALLEST_WINDOW } : known,
    )
    if (tokens >= refused.tokens) continue
    try {
      const reply = await send()
      if (context.ownChat) rt.contextWindows.rememberForMemory(context.roleId, provider, memoryTokens)
      // One long message leaves room for little else. That says nothing of the next ones.
      const taken = Math.max(known.contextWindow, tokens)
      if (refused.error) rt.contextWindows.remember(provider, taken, { isMost: true, isGuess: isLast })
      else if (tokens > (isGuess ? found / 2 : found))
        rt.contextWindows.remember(provider, taken, { isMost: false, isGuess: false })
      return reply
    } catch (error) {
      if (toolExecutions.length || !isTooLong(error)) throw error
      refused = { tokens, error }
      const asked = contextWindowFor(known)
      // What the model has read before is surer than any guess.
      const contextWindow = found < asked ? found : windowAfterRefusal(error as Error, asked, tokens)
      known = { ...provider, contextWindow }
    }
  }
  throw refused.error
}
