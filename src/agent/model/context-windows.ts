import { DAY_MS } from '#src/runtime/basics/date-rules'
import { parseJson } from '#src/runtime/basics/loose-json-rules'
import { numberOf, recordOf } from '#src/runtime/basics/value-rules'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import type { ProviderConfig } from '#src/runtime/types'

/** Of many models nobody knows how much they read at once, until one has refused a request and taken a smaller one. */
export interface ContextWindows {
  /** Reads what earlier runs of the app have found. Nobody waits for it, and it never fails. */
  load(): Promise<void>
  /** The provider with what its model is supposed to read, after all that has been found out. */
  withFound(provider: ProviderConfig): ProviderConfig
  /** How much its model has read already, however long ago; 0 when nobody knows. */
  taken(provider: ProviderConfig): number
  /**
   * How much to send next, and how much was taken now. The first is believed for a week; the model behind a name may
   * learn to read more.
   */
  remember(provider: ProviderConfig, contextWindow: number, taken: number): void
}

const FOUND_KEY = 'vemo-context-windows'
const BELIEVED_MS = 7 * DAY_MS

/** The same name may stand for another model at another service. */
export const modelKey = ({ baseUrl, model }: ProviderConfig): string => `${baseUrl} ${model}`

/** What the user sets anew is tried anew. */
const foundKey = (provider: ProviderConfig): string => `${modelKey(provider)} ${provider.contextWindow}`

export const createContextWindows = (rt: Runtime): ContextWindows => {
  const { preferences, clock } = rt.phone
  let found: Record<string, unknown> = {}

  const foundOf = (provider: ProviderConfig) => recordOf(found[foundKey(provider)])

  return {
    load: () =>
      logFailure('[context-windows]', async () => {
        const stored = recordOf(parseJson((await preferences.get(FOUND_KEY)) ?? ''))
        found = { ...stored, ...found }
      }),

    withFound(provider) {
      const { contextWindow, at } = foundOf(provider)
      const isBelieved = Math.abs(clock.now() - numberOf(at)) < BELIEVED_MS
      return { ...provider, contextWindow: (isBelieved && numberOf(contextWindow)) || provider.contextWindow }
    },

    taken(provider) {
      const { contextWindow, taken = contextWindow } = foundOf(provider)
      return numberOf(taken)
    },

    remember(provider, contextWindow, taken) {
      found = { ...found, [foundKey(provider)]: { contextWindow, taken, at: clock.now() } }
      void logFailure('[context-windows]', () => preferences.set(FOUND_KEY, JSON.stringify(found)))
    },
  }
}
