import type { PlatformName } from '#src/platform/types'
import { clamp, numberOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import type { ProviderConfig } from '#src/runtime/types'

export const OPENROUTER_URL = 'https://openrouter.ai/api/v1'
export const DEEPSEEK_URL = 'https://api.deepseek.com'

const OPENROUTER_MODEL = 'anthropic/claude-sonnet-4'
const DEEPSEEK_MODEL = 'deepseek-v4-flash'
const OPENAI_BASE = /^https:\/\/api\.openai\.com(?:\/v1)?\/?$/i
const MOST_CONTEXT = 10_000_000

const noService = { type: '', baseUrl: '', model: '' }
const openRouter = { type: 'openrouter', baseUrl: OPENROUTER_URL, model: OPENROUTER_MODEL }

export const defaultProvider = (platform: PlatformName): ProviderConfig => {
  const { type, baseUrl, model } = platform === 'android' ? noService : openRouter
  return { type, baseUrl, apiKey: '', model, thinkingEnabled: false, contextWindow: 0 }
}

/** Keys are pasted from chats and pages, with line breaks and invisible characters in them, and Chinese signs around. */
export const cleanKey = (key: unknown): string =>
  textOf(key)
    .replace(/\s|\u200b|\u200c|\u200d|\u2060|\ufeff/g, '')
    .split(/[^!-~]+/)
    .reduce((longest, part) => (part.length > longest.length ? part : longest))

/** A DeepSeek model needs DeepSeek's own address, whatever service was picked for it. */
export const withDeepSeek = <Provider extends Pick<ProviderConfig, 'type' | 'baseUrl' | 'model'>>(
  provider: Provider,
): Provider => {
  const onOpenAi = OPENAI_BASE.test(provider.baseUrl.trim())
  const isDeepSeek = provider.type === 'deepseek' || (onOpenAi && /^deepseek(?:-|$)/i.test(provider.model.trim()))
  if (!isDeepSeek) return provider
  return {
    ...provider,
    type: 'deepseek',
    baseUrl: onOpenAi || !provider.baseUrl.trim() ? DEEPSEEK_URL : provider.baseUrl,
    model: provider.model.trim() ? provider.model : DEEPSEEK_MODEL,
  }
}

export const normalizeProvider = (stored: unknown, platform: PlatformName): ProviderConfig => {
  const given = { ...defaultProvider(platform), ...recordOf(stored) }
  const provider: ProviderConfig = {
    ...given,
    type: textOf(given.type),
    baseUrl: textOf(given.baseUrl),
    apiKey: cleanKey(given.apiKey),
    model: textOf(given.model),
    thinkingEnabled: given.thinkingEnabled === true,
    contextWindow: Math.floor(clamp(numberOf(given.contextWindow), 0, MOST_CONTEXT)),
  }
  // What another platform presets and nobody touched is no configuration on Android.
  const untouched =
    !provider.apiKey &&
    provider.type === openRouter.type &&
    provider.baseUrl === openRouter.baseUrl &&
    provider.model === openRouter.model
  return withDeepSeek(platform === 'android' && untouched ? { ...provider, ...noService } : provider)
}
