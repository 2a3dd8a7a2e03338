import { expect, test } from 'vitest'
import { adviceFor } from './model-advice-rules'
import { modelError } from './model-error-rules'

test.each([
  [401, 'Incorrect API key provided: sk-1', 'API Key'],
  [401, '无效的令牌', 'API Key'],
  [402, 'Insufficient Balance', '余额'],
  [429, 'You exceeded your current quota, please check your plan', '余额'],
  [400, 'Model Not Exist', '获取模型列表'],
  [404, 'The model `gpt-9` does not exist', '获取模型列表'],
  [404, 'Unknown address: POST /chat/completions', '/v1'],
  [503, 'The model is currently overloaded', '过一会儿'],
  [400, 'messages must not be empty', ''],
  [undefined, '请先在「角色与模型」中填写 API Key', ''],
])('%s %s', (status, message, advice) => {
  const text = adviceFor(modelError(message, { status }))
  expect(text).toContain(advice)
  expect(Boolean(text)).toBe(Boolean(advice))
})
