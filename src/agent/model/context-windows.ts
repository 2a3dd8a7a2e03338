import type { ProviderConfig } from '#src/runtime/types'
import { estimateContextTokens } from '../history/token-rules'
import { contextWindowFor, windowAfterRefusal } from '../summary/compaction-rules'
import { isTooLong } from '../summary/summary-error-rules'
import type { ModelRequest } from './clients/model-request'

/** Of many models nobody knows how much they read at once. One that refuses a request gets less from then on. */
export interface ContextWindows {
  /** The provider with what has been found out about its model. */
  withFound(provider: ProviderConfig): ProviderConfig
  learnFrom(error: unknown, request: ModelRequest): void
}

/** The same name may stand for another model at another service. */
export const modelKey = ({ baseUrl, model }: ProviderConfig): string => `${baseUrl} ${model}`

export const createContextWindows = (): ContextWindows => {
  const found = new Map<string, number>()

  return {
    withFound: (provider) => ({
      ...provider,
      contextWindow: provider.contextWindow || (found.get(modelKey(provider)) ?? 0),
    }),

    learnFrom(error, { provider, system, messages, tools, executions }) {
      const key = modelKey(provider)
      const isUnknown = found.has(key) || contextWindowFor(provider) === Infinity
      // What a tool has answered says nothing of the chat.
      if (!isUnknown || !isTooLong(error) || executions.length) return
      const sent = [system, ...messages.map(({ content }) => content), JSON.stringify(tools)]
      const window = windowAfterRefusal(estimateContextTokens(sent.join('\n')))
      if (window < (found.get(key) ?? Infinity)) found.set(key, window)
    },
  }
}
