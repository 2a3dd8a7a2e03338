import { isSameHost } from '#src/agent/address-rules'
import { OPENROUTER_URL } from '#src/agent/model/provider-rules'
import type { ProviderConfig, Settings } from '#src/runtime/types'

export interface ListenEngine {
  engine: 'gemini' | 'openrouter'
  key: string
  model: string
}

export const DEFAULT_LISTEN_MODELS = { gemini: 'gemini-3.6-flash', openrouter: 'google/gemini-2.5-flash' }

export const GEMINI_KEY_SITE = 'aistudio.google.com'

/** Who listens to the user's voice notes: Gemini with a key of its own, else the role's provider if it is OpenRouter. */
export const pickListenEngine = (ear: Settings['voiceEar'], provider: ProviderConfig): ListenEngine | null => {
  const key = ear.geminiKey.trim()
  if (key) return { engine: 'gemini', key, model: ear.geminiModel.trim() || DEFAULT_LISTEN_MODELS.gemini }
  // The type says nothing: whoever changed only the address has the key of a relay.
  if (!provider.apiKey || !isSameHost(provider.baseUrl, OPENROUTER_URL)) return null
  const model = ear.openrouterModel.trim() || DEFAULT_LISTEN_MODELS.openrouter
  return { engine: 'openrouter', key: provider.apiKey, model }
}
