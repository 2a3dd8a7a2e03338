import type { Runtime } from '#src/runtime/runtime'
import type { ProviderConfig } from '#src/runtime/types'
import { endWithUser } from '../history/history-window-rules'
import { estimateContextTokens } from '../history/token-rules'
import type { Models } from '../model/model-calls'
import { contextWindowFor, newestWithin, windowAfterRefusal } from '../summary/compaction-rules'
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
 * Asks a role with ever smaller requests while its service finds them too long: first with all that the model is
 * supposed to read, then with what it has read before or with what the refusal leaves, at last with next to nothing.
 * A model that has refused before hardly ever does so twice for one answer. Once a tool has run, nothing is asked again.
 */
export const askWithRoom = async (rt: Runtime, question: RoleQuestion): Promise<ModelReply> => {
  const { context, provider, messages, offered, promptWith, compact, toolExecutions, ask, options } = question

  const prepare = async (known: ProviderConfig) => {
    const promptFor = (toolNames: string[]) => promptWith(toolNames, known)
    const briefing = rt.prompts.briefRole({ context, messages, provider: known, offered, promptWith: promptFor })
    const { system, toolNames: enabledToolNames, tokens } = briefing
    const { history, prompt } = compact
      ? await compact(known, tokens)
      : { history: newestWithin(messages, known, tokens), prompt: '' }
    const systemWithoutTools = () => promptFor([]) + prompt
    const own = { ...context, provider, toolExecutions, enabledToolNames, systemWithoutTools }
    return {
      tokens: tokens + estimateContextTokens(history.map(({ content }) => content).join('\n')),
      send: () => ask(system + prompt, endWithUser(history), context.conversationId, { ...options, ...own }),
    }
  }

  let { contextWindow } = rt.contextWindows.withFound(provider)
  let taken = rt.contextWindows.taken(provider)
  const isFound = contextWindow !== provider.contextWindow
  // Half of what a model has read before will do, unless it is the newest message that fills it.
  const isLong = estimateContextTokens(messages.at(-1)?.content) > contextWindow / 4
  const onlyLeastIsSure = isFound && taken >= contextWindow && isLong
  let left = contextWindow
  let refused = { tokens: Infinity, error: undefined as unknown }
  for (const isLast of [false, onlyLeastIsSure, true]) {
    if (refused.error) contextWindow = isLast ? Math.min(SMALLEST_WINDOW, left) : taken || left
    const known = { ...provider, contextWindow }
    const { tokens, send } = await prepare(known)
    if (tokens >= refused.tokens) continue
    const supposed = contextWindowFor(known)
    /** Than the model has read before. */
    const isMore = taken < Math.min(supposed, tokens)
    try {
      const reply = await send()
      // One long message leaves room for little else. That says nothing of the next ones.
      if (refused.error) rt.contextWindows.remember(provider, Math.max(left, tokens), contextWindow)
      else if (isFound && isMore) rt.contextWindows.remember(provider, contextWindow, contextWindow)
      return reply
    } catch (error) {
      if (toolExecutions.length || !isTooLong(error)) throw error
      refused = { tokens, error }
      if (!isMore) taken = 0
      left = Math.max(taken, windowAfterRefusal(error as Error, supposed, tokens))
    }
  }
  throw refused.error
}
