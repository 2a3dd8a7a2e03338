import { isRecord, listOf, numberOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import type { ProviderConfig } from '#src/runtime/types'
import { withoutStamp } from '../history/message-text-rules'
import { cachedTextParts, cacheSections } from '../history/wire-message-rules'
import type { ListedTool, TokenUsage } from '../types'
import { splitThinkTags } from './think-rules'

export interface AnthropicRequest {
  provider: ProviderConfig
  system: string
  /** The history and what the earlier rounds added. */
  sent: object[]
  tools: ListedTool[]
  forcedTool: string
  round: number
}

const MAX_TOKENS = 4096
const THINKING_TOKENS = 8000

export const anthropicHeaders = ({ apiKey }: Pick<ProviderConfig, 'apiKey'>) => ({
  'Content-Type': 'application/json',
  'x-api-key': apiKey,
  'anthropic-version': '2023-06-01',
  'anthropic-dangerous-direct-browser-access': 'true',
})

export const anthropicBody = ({ provider, system, sent, tools, forcedTool, round }: AnthropicRequest) => ({
  model: provider.model,
  system: cachedTextParts(cacheSections(system)),
  messages: sent,
  max_tokens: provider.thinkingEnabled ? MAX_TOKENS + THINKING_TOKENS : MAX_TOKENS,
  // A forced tool allows no thinking, and a call may not begin to think between its tools.
  ...(provider.thinkingEnabled && !forcedTool && { thinking: { type: 'enabled', budget_tokens: THINKING_TOKENS } }),
  ...(tools.length > 0 && {
    tools: tools.map(({ name, description, inputSchema }) => ({ name, description, input_schema: inputSchema })),
  }),
  ...(tools.length > 0 &&
    forcedTool &&
    round === 0 && { tool_choice: { type: 'tool', name: forcedTool, disable_parallel_tool_use: true } }),
})

export interface AnthropicReply {
  text: string
  thinking: string
  /** From think blocks in the text. */
  thought: string
  calls: { id: string; name: string; input: unknown }[]
  /** As received: it goes back with the tool results. */
  content: unknown[]
  finishReason: string
}

export const readAnthropicReply = (body: unknown): AnthropicReply => {
  const { content: received, stop_reason } = recordOf(body)
  const content = listOf(received)
  const blocks = (type: string) => content.filter(isRecord).filter((block) => block.type === type)
  const text = blocks('text')
    .map((block) => textOf(block.text))
    .join('\n')
  const { visible, reasoning } = splitThinkTags(text)
  return {
    text: withoutStamp(visible, blocks('tool_use').length > 0),
    thought: reasoning,
    thinking: blocks('thinking')
      .map((block) => textOf(block.thinking))
      .join('\n'),
    calls: blocks('tool_use').map(({ id, name, input }) => ({ id: textOf(id), name: textOf(name), input })),
    content,
    finishReason: textOf(stop_reason),
  }
}

export const addAnthropicUsage = (soFar: TokenUsage, body: unknown): TokenUsage => {
  const usage = recordOf(recordOf(body).usage)
  return {
    tin: soFar.tin + numberOf(usage.input_tokens),
    tout: soFar.tout + numberOf(usage.output_tokens),
    cacheRead: soFar.cacheRead + numberOf(usage.cache_read_input_tokens),
    cacheWrite: soFar.cacheWrite + numberOf(usage.cache_creation_input_tokens),
  }
}
