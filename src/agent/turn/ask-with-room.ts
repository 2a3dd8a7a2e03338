import type { Runtime } from '#src/runtime/runtime'
import type { ProviderConfig } from '#src/runtime/types'
import { endWithUser } from '../history/history-window-rules'
import { estimateContextTokens } from '../history/token-rules'
import type { Models } from '../model/model-calls'
import { contextWindowFor, newestWithin, roomForMessages, windowAfterRefusal } from '../summary/compaction-rules'
import { isTooLong } from '../summary/summary-error-rules'
import type { CallMessage, ModelCallOptions, ModelReply, ToolContext, ToolExecution } from '../types'

/** What a role is asked. All that depends on how much its model reads is made anew for each request. */
export interface RoleQuestion {
  context: ToolContext
  provider: ProviderConfig
  /** The newest last. */
  messages: CallMessage[]
  /** The tools of the turn, by name. */
  offered: string[]
  promptWith(toolNames: string[], provider: ProviderConfig): string
  /** What is sent in place of the messages, and of a summary behind the prompt. */
  compact?(provider: ProviderConfig, promptTokens: number): Promise<{ history: CallMessage[]; prompt: string }>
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
  const { context, provider, messages, offered, promptWith, compact, toolExecutions, ask, options } = question

  const prepare = async (known: ProviderConfig) => {
    const promptFor = (toolNames: string[], of = known) => promptWith(toolNames, of)
    const brief = (moreTokens = 0) =>
      rt.prompts.briefRole({ context, messages, provider: known, offered, promptWith: promptFor, moreTokens })
    const first = brief()
    const { history, prompt } = compact
      ? await compact(known, first.tokens)
      : { history: newestWithin(messages, known, first.tokens), prompt: '' }
    const more = estimateContextTokens(prompt)
    const isFull = roomForMessages(known, first.tokens + more) < 0
    const { system, toolNames: enabledToolNames, tokens } = isFull ? brief(more) : first
    const systemWithoutTools = () => promptFor([]) + prompt
    const own = { ...context, provider, toolExecutions, enabledToolNames, systemWithoutTools }
    return {
      tokens: tokens + estimateContextTokens(history.map(({ content }) => content).join('\n')),
      send: () => ask(system + prompt, endWithUser(history), context.conversationId, { ...options, ...own }),
    }
  }

  const found = rt.contextWindows.found(provider)
  let known = rt.contextWindows.withFound(provider)
  let refused = { tokens: Infinity, error: undefined as unknown }
  const isGuess = rt.contextWindows.isGuess(provider)
  for (const isLast of isGuess ? [false, true] : [false, false, true]) {
    const { tokens, send } = await prepare(isLast ? { ...provider, contextWindow: SMALLEST_WINDOW } : known)
    if (tokens >= refused.tokens) continue
    try {
      const reply = await send()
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
