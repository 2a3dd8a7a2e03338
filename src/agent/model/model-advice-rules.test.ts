import { expect, test } from 'vitest'
import { adviceFor, explainFailure } from './model-advice-rules'
import { modelError } from './model-error-rules'

test.each([
  [401, 'Incorrect API key provided: sk-1', 'API Key'],
  [401, '无效的令牌', 'API Key'],
  [402, 'Insufficient Balance', '余额'],
  [429, 'You exceeded your current quota, please check your plan', '余额'],
  [429, 'Rate limit reached', '太勤'],
  [400, 'Model Not Exist', '获取模型列表'],
  [404, 'The model `gpt-9` does not exist', '获取模型列表'],
  [404, 'Unknown address: POST /chat/completions', '/v1'],
  [404, '模型返回 404', '/v1'],
  [400, "This model's maximum context length is 1000 tokens", '太长'],
  [400, 'length of prompt_tokens (57535) must be less than max_seq_len (32768)', '太长'],
  [400, 'max_total_tokens (33802) must be less than or equal to max_seq_len (32768)', '太长'],
  [400, 'Prompt exceeds max length', '太长'],
  [400, 'Prompt 超长', '太长'],
  [400, 'The input token count (40000) exceeds the maximum number of tokens allowed (32768)', '太长'],
  [503, 'The model is currently overloaded', '过一会儿'],
  [400, 'messages must not be empty', ''],
  [undefined, '请先在「角色与模型」中填写 API Key', ''],
])('%s %s', (status, message, advice) => {
  const text = adviceFor(modelError(message, { status }))
  expect(text).toContain(advice)
  expect(Boolean(text)).toBe(Boolean(advice))
})

test('whoever waits for a reply reads what to do, and behind it what the service said', () => {
  const explain = (message: string, status?: number) => explainFailure(modelError(message, { status }))
  expect(explain('模型返回 401：Invalid API key（本轮工具未被自动关闭）', 401)).toMatch(
    /^API Key 没有通过.*（Invalid API key）$/,
  )
  expect(explain('模型返回 502', 502)).toBe('服务那边正忙，或者出了故障：过一会儿再试。')
  expect(explain('bad roles', 400)).toBe('模型服务没有接受这次请求。（bad roles）')
  expect(explain('模型的回复中途断开了，可以直接重试')).toBe('模型的回复中途断开了，可以直接重试')
})
