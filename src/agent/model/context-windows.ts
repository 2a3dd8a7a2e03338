import { DAY_MS } from '#src/runtime/basics/date-rules'
import { parseJson } from '#src/runtime/basics/loose-json-rules'
import { numberOf, recordOf } from '#src/runtime/basics/value-rules'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import type { ProviderConfig } from '#src/runtime/types'
import { contextWindowFor } from './context-window-rules'

/** Of many models nobody knows how much they read at once, until one has refused a request and taken a smaller one. */
export interface ContextWindows {
  /** Reads what earlier runs of the app have found. Nobody waits for it, and it never fails. */
  load(): Promise<void>
  /** How much its model reads, as far as that was found out; Infinity as long as it has refused nothing. */
  found(provider: ProviderConfig): number
  /**
   * The provider with what its model is sent at most. A week after its last refusal that is twice as much as was found,
   * since the model behind a name may learn to read more.
   */
  withFound(provider: ProviderConfig): ProviderConfig
  /** It has refused all but a tiny request, so that what was found is a guess that it may refuse again. */
  isGuess(provider: ProviderConfig): boolean
  /** `isMost`: it has just refused more. */
  remember(provider: ProviderConfig, contextWindow: number, is: { isMost: boolean; isGuess: boolean }): void
  /** How many tokens its last request had for the role's memory; Infinity before the first one. */
  foundForMemory(roleId: string, provider: ProviderConfig): number
  rememberForMemory(roleId: string, provider: ProviderConfig, tokens: number): void
}

const FOUND_KEY = 'vemo-context-windows'
const BELIEVED_MS = 7 * DAY_MS

/** The same name may stand for another model at another service. */
export const modelKey = ({ baseUrl, model }: ProviderConfig): string => `${baseUrl} ${model}`

/** What the user sets anew is tried anew. */
const foundKey = (provider: ProviderConfig): string => `${modelKey(provider)} ${provider.contextWindow}`
const memoryKey = (roleId: string, provider: ProviderConfig): string => `${roleId} ${foundKey(provider)}`

export const createContextWindows = (rt: Runtime): ContextWindows => {
  const { preferences, clock } = rt.phone
  let found: Record<string, unknown> = {}

  const foundOf = (provider: ProviderConfig) => recordOf(found[foundKey(provider)])
  const windowOf = (provider: ProviderConfig) => numberOf(foundOf(provider).contextWindow) || Infinity

  const keep = (key: string, value: unknown) => {
    found = { ...found, [key]: value }
    void logFailure('[context-windows]', () => preferences.set(FOUND_KEY, JSON.stringify(found)))
  }

  const foundForMemory: ContextWindows['foundForMemory'] = (roleId, provider) => {
    const tokens = found[memoryKey(roleId, provider)]
    return typeof tokens === 'number' ? tokens : Infinity
  }

  return {
    load: () =>
      logFailure('[context-windows]', async () => {
        const stored = recordOf(parseJson((await preferences.get(FOUND_KEY)) ?? ''))
        found = { ...stored, ...found }
      }),

    found: windowOf,

    withFound(provider) {
      const isMost = Math.abs(clock.now() - numberOf(foundOf(provider).at)) < BELIEVED_MS
      const most = windowOf(provider) * (isMost ? 1 : 2)
      return most < contextWindowFor(provider) ? { ...provider, contextWindow: most } : provider
    },

    isGuess: (provider) => foundOf(provider).isGuess === true,

    remember(provider, contextWindow, { isMost, isGuess }) {
      const at = isMost ? clock.now() : foundOf(provider).at
      keep(foundKey(provider), { contextWindow, at, ...(isGuess && { isGuess }) })
    },

    foundForMemory,
    rememberForMemory(roleId, provider, tokens) {
      if (tokens !== foundForMemory(roleId, provider)) keep(memoryKey(roleId, provider), tokens)
    },
  }
}
