import type { ProviderConfig } from '#src/runtime/types'
import type { ListedTool } from '../types'

export interface WireToolCall {
  id: string
  type: string
  /** The arguments are JSON text; a few services send the object itself. */
  function: { name: string; arguments: string }
}

/** A message as sent; what a service itself wrote goes back unchanged. */
export interface WireMessage {
  role?: unknown
  content?: unknown
  tool_calls?: unknown
  tool_call_id?: unknown
  reasoning_content?: unknown
  reasoning_details?: unknown
}

/** One request of a call. */
export interface RoundRequest {
  provider: ProviderConfig
  sessionKey: string
  /** The system message, the history, and what the earlier rounds added. */
  sent: WireMessage[]
  tools: ListedTool[]
  /** The tool that the call must begin with; empty for none. */
  forcedTool: string
  firstRound: boolean
  streamed: boolean
  ios: boolean
}

/** OpenRouter counts requests by the app that sends them. */
const ATTRIBUTION = 'https://localhost/vemo'

const KIMI_HOSTS = ['api.moonshot.cn', 'api.moonshot.ai', 'api.kimi.com', 'api.kimi.ai']

export const reportsStreamedUsage = ({ type }: ProviderConfig): boolean =>
  ['openrouter', 'deepseek', 'glm', 'qwen', 'kimi', 'siliconflow'].includes(type)

export const endpoint = (provider: Pick<ProviderConfig, 'baseUrl'>, path: string): string =>
  provider.baseUrl.replace(/\/$/, '') + path

export const openAiHeaders = ({ provider, streamed }: Pick<RoundRequest, 'provider' | 'streamed'>) => ({
  'Content-Type': 'application/json',
  Authorization: `Bearer ${provider.apiKey}`,
  ...(streamed && { Accept: 'text/event-stream' }),
  ...(provider.type === 'openrouter' && { 'HTTP-Referer': ATTRIBUTION, 'X-Title': 'vemo' }),
})

const promptCacheKey = (provider: ProviderConfig, sessionKey: string): string =>
  provider.type === 'kimi' ? sessionKey.trim() : ''

/** Kimi K2.6 thinks unless told otherwise, and can't be made to call a tool while it does. */
const kimiThinkingOptions = (provider: ProviderConfig, ios: boolean, forcedTool: string) => {
  const host = /^https?:\/\/([^/:]+)/i.exec(provider.baseUrl)?.[1]?.toLowerCase() ?? ''
  const official = provider.type === 'kimi' || KIMI_HOSTS.includes(host)
  if (!ios || !official || !/^kimi-k2\.6(?:$|[-:])/i.test(provider.model)) return null
  return provider.thinkingEnabled && !forcedTool
    ? { thinking: { type: 'enabled' }, max_tokens: 16384 }
    : { thinking: { type: 'disabled' }, max_tokens: 4096 }
}

const toolFields = ({ tools, forcedTool, firstRound }: RoundRequest) => ({
  tools: tools.map(({ name, description, inputSchema }) => ({
    type: 'function',
    function: { name, description, parameters: inputSchema },
  })),
  tool_choice: firstRound && forcedTool ? { type: 'function', function: { name: forcedTool } } : 'auto',
})

export const openAiBody = (request: RoundRequest) => {
  const { provider, sessionKey, sent, streamed } = request
  const cacheKey = promptCacheKey(provider, sessionKey)
  const openRouter = provider.type === 'openrouter'
  return {
    model: provider.model,
    ...(openRouter && sessionKey && { session_id: sessionKey }),
    ...(cacheKey && { prompt_cache_key: cacheKey }),
    ...(openRouter && provider.thinkingEnabled && { reasoning: { enabled: true } }),
    messages: sent,
    max_tokens: 4096,
    ...kimiThinkingOptions(provider, request.ios, request.forcedTool),
    ...(streamed && { stream: true }),
    ...(streamed && reportsStreamedUsage(provider) && { stream_options: { include_usage: true } }),
    ...(request.tools.length > 0 && toolFields(request)),
  }
}
