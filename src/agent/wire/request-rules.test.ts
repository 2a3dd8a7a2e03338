import { expect, test } from 'vitest'
import type { ProviderConfig } from '#src/runtime/types'
import type { ListedTool } from '../types'
import { anthropicBody } from './anthropic-rules'
import { openAiBody, type RoundRequest } from './openai-request-rules'

const tool: ListedTool = { name: 'memory_save', title: '', description: '', inputSchema: {}, source: 'local' }

const request = (provider: Partial<ProviderConfig>, fields: Partial<RoundRequest> = {}): RoundRequest => ({
  provider: { type: 'glm', baseUrl: '', apiKey: '', model: 'm', thinkingEnabled: false, contextWindow: 0, ...provider },
  sessionKey: ' s ',
  sent: [],
  tools: [],
  forcedTool: '',
  firstRound: true,
  streamed: false,
  ios: true,
  ...fields,
})

const plain = { model: 'm', messages: [], max_tokens: 4096 }
const kimi = { type: 'kimi', model: 'kimi-k2.6:fast', thinkingEnabled: true }
const kimiPlain = { ...plain, model: kimi.model, prompt_cache_key: 's' }
const forced = { type: 'function', function: { name: 'memory_save' } }

test.each([
  [{}, {}, plain],
  [{}, { streamed: true }, { ...plain, stream: true, stream_options: { include_usage: true } }],
  [{ type: 'gemini' }, { streamed: true }, { ...plain, stream: true }],
  [{ type: 'openrouter', thinkingEnabled: true }, {}, { ...plain, session_id: ' s ', reasoning: { enabled: true } }],
  [kimi, {}, { ...kimiPlain, thinking: { type: 'enabled' }, max_tokens: 16384 }],
  [kimi, { ios: false }, kimiPlain],
  [kimi, { forcedTool: 'memory_save' }, { ...kimiPlain, thinking: { type: 'disabled' } }],
  [kimi, { forcedTool: 'memory_save', firstRound: false }, { ...kimiPlain, thinking: { type: 'disabled' } }],
  [{ ...kimi, type: '', baseUrl: 'https://api.moonshot.cn/v1' }, {}, { thinking: { type: 'enabled' } }],
  [{ ...kimi, type: '', baseUrl: 'https://example.org/v1' }, {}, { ...plain, model: kimi.model }],
  [{}, { tools: [tool], forcedTool: 'memory_save' }, { tool_choice: forced }],
  [{}, { tools: [tool], forcedTool: 'memory_save', firstRound: false }, { tool_choice: 'auto' }],
])('writes an OpenAI-compatible request %#', (provider, fields, body) => {
  const written = openAiBody(request(provider, fields))
  if ('model' in body) expect(written).toEqual(body)
  else expect(written).toMatchObject(body)
})

test('a tool that Anthropic is made to call keeps it from thinking until the end of the call', () => {
  const { provider } = request({ thinkingEnabled: true })
  const call = { provider, system: '一<<<VEMO_CACHE_BREAK>>>二', sent: [], tools: [tool], forcedTool: '', round: 0 }
  expect(anthropicBody(call)).toMatchObject({
    system: [{ text: '一', cache_control: { type: 'ephemeral' } }, { text: '二' }],
    max_tokens: 12_096,
    thinking: { type: 'enabled', budget_tokens: 8000 },
  })
  const first = anthropicBody({ ...call, forcedTool: 'memory_save' })
  const next = anthropicBody({ ...call, forcedTool: 'memory_save', round: 1 })
  expect([first.thinking, next.thinking, next.tool_choice]).toEqual([undefined, undefined, undefined])
  expect(first.tool_choice).toMatchObject({ type: 'tool', name: 'memory_save' })
})
