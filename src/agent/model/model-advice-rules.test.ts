import { expect, test } from 'vitest'
import { adviceFor, explainFailure } from './model-advice-rules'
import { modelError, openedWebPage } from './model-error-rules'

test.each([
  [401, 'Incorrect API key provided: sk-1', 'API Key'],
  [401, '无效的令牌', 'API Key'],
  [402, 'Insufficient Balance', '余额'],
  [403, 'Sorry, your account balance is insufficient', '余额'],
  [403, '用户额度不足, 剩余额度: ¥0.000000', '余额'],
  [401, '该令牌额度已用尽', '余额'],
  [403, 'The free tier of the model has been exhausted.', '余额'],
  [400, 'Access denied, please make sure your account is in good standing. Arrearage', '余额'],
  [403, 'Country, region, or territory not supported', '地区'],
  [400, 'User location is not supported for the API use.', '地区'],
  [403, 'x requires moderation. Your input was flagged for "violence". No credits were charged.', '审核'],
  [400, 'Content Exists Risk', '审核'],
  [400, '系统检测到输入或生成内容可能包含不安全或敏感内容', '审核'],
  [503, '当前分组 default 下对于模型 gpt-55 无可用渠道', '获取模型列表'],
  [403, 'Project `p` does not have access to model `gpt-9`', '获取模型列表'],
  [403, 'Forbidden', 'API Key'],
  [429, 'You exceeded your current quota, please check your plan', '余额'],
  [429, 'Rate limit reached. Add a payment method at https://ai.example/account/billing', '太勤'],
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
  expect(explainFailure(openedWebPage())).toMatch(/\/v1.*（这个地址打开的是网页）$/)
  expect(explain('bad roles', 400)).toBe('模型服务没有接受这次请求。（bad roles）')
  expect(explain('模型的回复中途断开了，可以直接重试')).toBe('模型的回复中途断开了，可以直接重试')
})
