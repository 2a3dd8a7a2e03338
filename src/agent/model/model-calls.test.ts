import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { passUntil } from '#dev/phone/test-clock'
import { type ModelService, startModelService } from '#dev/services/model/service'
import type { HttpFetch } from '#src/platform/phone'
import type { PlatformName } from '#src/platform/types'
import { MINOR_RULE } from '#src/relations/minors/minor-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { ProviderConfig, RoleProfile } from '#src/runtime/types'
import { picturesInSight } from '../history/history-window-rules'
import type { CallMessage, ListedTool, ModelCallOptions } from '../types'

let service: ModelService
beforeEach(async () => {
  service = await startModelService()
})
afterEach(() => service.close())

const tool = (name: string): ListedTool => ({
  name,
  title: name,
  description: '',
  inputSchema: { type: 'object' },
  source: 'local',
})

const hello: CallMessage[] = [{ role: 'user', content: '你好' }]

/** A runtime whose active role uses the practice service and has one tool. */
const openModels = (platform: PlatformName, fields: Partial<ProviderConfig> = {}) => {
  const provider = { type: 'deepseek', baseUrl: service.baseUrl, apiKey: 'any', model: 'practice', ...fields }
  const lin = { id: 'lin', provider } as RoleProfile
  const runTool = vi.fn(async (): Promise<unknown> => ({ ok: true }))
  const services: unknown = {
    records: { settings: () => ({ agentToolRounds: 5, messageTimestamps: false }) },
    roles: {
      activeRoleId: () => 'lin',
      findRole: () => lin,
      profileName: () => '林',
      isWithMinor: (id: string) => id === 'su',
    },
    chatMedia: {
      inlineLastImage: async (messages: CallMessage[]) =>
        messages.map((one) => (picturesInSight(messages).includes(one) ? { ...one, picture: one.image } : one)),
    },
    toolList: { listAllTools: async () => [tool('memory_save'), tool('control_device')], forcedToolChoice: () => '' },
    toolRunner: { runTool, toolFailure: (_tool: unknown, error: Error) => ({ ok: false, error: error.message }) },
  }
  const { rt, phone } = createTestRuntime({
    platform,
    answers: { http: fetch },
    services: services as Partial<Runtime>,
  })
  const shown: string[] = []
  const onDelta = (_piece: string, fullText: string) => {
    shown.push(fullText)
  }
  const stream = (options: ModelCallOptions = {}) =>
    rt.models.streamModel('你是林', hello, 'chat-1', { onDelta, ...options })
  return { rt, phone, lin, runTool, shown, stream }
}

const call = (name = 'memory_save', args: object | string = { content: '猫' }) => ({ name, arguments: args })

test.each([
  ['deepseek', 'web'],
  ['deepseek', 'android'],
  ['anthropic', 'ios'],
] as const)('%s on %s: a reply with a tool in its middle', async (type, platform) => {
  const { runTool, shown, stream } = openModels(platform, { type, thinkingEnabled: true })
  service.script(
    { text: '我记一下。', thinking: '猫', toolCalls: [call(), call('unknown')] },
    { text: '我记一下。记好了，你的猫叫阿橘。' },
  )
  const reply = await stream({ roleId: 'lin', conversationId: 'c1', ownChat: true })
  expect(reply).toMatchObject({
    text: '我记一下。记好了，你的猫叫阿橘。',
    thinking: '猫',
    toolExecutions: [
      { name: 'memory_save', output: { ok: true } },
      { name: 'unknown', output: { error: '工具不存在' } },
    ],
  })
  expect(reply.usage.tin).toBeGreaterThan(0)
  expect(reply.usage.estimated).toBeUndefined()
  expect(shown.at(-1)).toBe(reply.text)
  const sent = JSON.stringify(service.requests[1]?.body)
  for (const told of ['你是林', '你好', '我记一下。', '工具不存在']) expect(sent).toContain(told)
  const context = { roleId: 'lin', conversationId: 'c1', ownChat: true }
  expect(runTool.mock.calls).toEqual([[tool('memory_save'), { content: '猫' }, context, undefined]])
})

test.each([
  ['deepseek', '我记一下。', true],
  ['anthropic', '我记一下。', true],
  ['deepseek', 'PASS', false],
  ['deepseek', '', false],
])('%s: a role that says %j beside a tool call reads that it is sent: %s', async (type, text, isTold) => {
  const { runTool, stream } = openModels('web', { type })
  service.script({ text, toolCalls: [call()] }, { text: '记好了。' })
  const { toolExecutions } = await stream()
  expect(JSON.stringify(service.requests[1]?.body).includes('已经发出去了')).toBe(isTold)
  expect([runTool.mock.calls.length, toolExecutions]).toEqual([1, [{ name: 'memory_save', output: { ok: true } }]])
})

test.each([
  ['dropped connection', 'deepseek', '模型的回复中途断开了，可以直接重试'],
  ['half an event', 'deepseek', '模型的回复中途断开了，可以直接重试'],
  ['early end', 'deepseek', '模型的回复中途断开了，可以直接重试'],
  ['dropped connection', 'anthropic', '模型的回复中途断开了'],
  ['half an event', 'anthropic', '模型服务的回答不完整'],
] as const)('%s from %s: a sentence says so, and the next call works', async (breaks, type, message) => {
  const { stream } = openModels('web', { type })
  service.script({ text: '我在这里一直等着你回来', breaks })
  await expect(stream()).rejects.toThrow(message)
  expect(await stream()).toMatchObject({ text: expect.stringMatching(/./) })
  expect(service.requests).toHaveLength(2)
})

test.each([
  ['before the reply', 'deepseek', '', '模型等待超过 90 秒，已停止本次生成；可以直接重试'],
  ['in its middle', 'deepseek', '我在这里等你', '模型超过 60 秒没有继续输出，已停止本次生成；可以直接重试'],
  ['in place of a whole reply', 'anthropic', '', '模型等待超过 5 分钟，已停止本次生成；可以直接重试'],
])('silence %s ends', async (_when, type, text, message) => {
  const { phone, stream } = openModels('web', { type })
  service.script({ text, breaks: 'silence' })
  await expect(passUntil(phone, stream())).rejects.toThrow(message)
  if (type !== 'anthropic') await expect.poll(() => service.requests[0]?.brokenOff).toBe(true)
})

test('an error inside a successful reply is no reply; a busy service is asked four times', async () => {
  const { phone, stream } = openModels('web')
  const error = { status: 200, message: 'Insufficient credits' }
  service.script({ text: '我在', error })
  await expect(stream()).rejects.toThrow('Insufficient credits')
  expect(service.requests).toHaveLength(1)

  const busy = { error: { status: 200, message: 'Provider returned error' } }
  const crowded = { error: { status: 200, message: '该模型当前访问量过大', code: '429' } }
  service.script(crowded, crowded, busy, busy)
  const before = phone.clock.now()
  await expect(passUntil(phone, stream())).rejects.toThrow('Provider returned error')
  expect(service.requests).toHaveLength(5)
  expect(phone.clock.now() - before).toBeGreaterThanOrEqual(13_500)
})

test.each([
  ['{"error":{"message":"No such key"}}', 'No such key'],
  ['{"choices":[{"message":{"content":"我"},"error":{"message":"Upstream left"}}]}', 'Upstream left'],
  ['{"code":401,"msg":"令牌已过期"}', '检查服务地址'],
  ['null', '检查服务地址'],
  ['\n<!DOCTYPE html>', '打开的是网页'],
])('%s with status 200 passes neither as a reply nor as a connection', async (body, message) => {
  for (const type of ['deepseek', 'anthropic']) {
    const { rt, phone, stream } = openModels('web', { type })
    phone.answers.http = async () => new Response(body)
    await expect(stream(), type).rejects.toThrow(message)
    await expect(rt.models.testProvider(), type).rejects.toThrow(message)
  }
})

const WORD = '{"choices":[{"delta":{"content":"我在"}}]}'
const OPEN_WORD = '{"choices":[{"delta":{"content":"我在"},"finish_reason":null}]}'

test.each([
  ['events that call themselves JSON', 'application/json', `data: ${WORD}\r\n\r\ndata: oops\n\ndata: [DONE]\n\n`],
  ['a last event without its blank line', 'text/event-stream', `: wait\n\nevent: x\ndata:${WORD}`],
  ['no finish before the end', 'text/event-stream', `data: ${OPEN_WORD}\n\ndata: [DONE]`],
  ['one piece in place of events', 'text/plain', ': wait\n\n{"choices":\n\n[{"message":{"content":"我在"}}]}'],
])('reads %s, byte by byte', async (_what, type, body) => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { phone, shown, stream } = openModels('android')
  const bytes = new ReadableStream({
    start(controller) {
      for (const byte of new TextEncoder().encode(body)) controller.enqueue(Uint8Array.of(byte))
      controller.close()
    },
  })
  phone.answers.http = async () => new Response(bytes, { headers: { 'Content-Type': type } })
  expect((await stream()).text).toBe('我在')
  expect(shown).toEqual(['我在'])
  warn.mockRestore()
})

test('a blank reply is asked for once more, and then stored as a word', async () => {
  service.script({ text: '\n' }, { text: '<think>嗯</think>\n\n' }, { text: ' ' })
  expect((await openModels('web').stream()).text).toBe('(空回复)')
  expect((await openModels('web', { type: 'anthropic' }).stream()).text).toBe('(空回复)')
  expect(service.requests).toHaveLength(3)
})

test.each([
  ['deepseek', 'android'],
  ['anthropic', 'ios'],
] as const)('%s: who has only used a tool is told once that it has said nothing', async (type, platform) => {
  const { runTool, stream } = openModels(platform, { type })
  const replyTo = async (options: ModelCallOptions, ...answers: object[]) => {
    service.requests.length = 0
    service.script(...answers)
    const { text } = await stream(options)
    return [text, service.requests.length]
  }
  const toUser = { ownChat: true }
  const silent = { text: '\n<desire delta="+1" event="none" note=""/>' }
  expect(await replyTo(toUser, { toolCalls: [call()] }, silent, { text: '记好了。' })).toEqual([
    expect.stringContaining('记好了。'),
    3,
  ])
  expect(JSON.stringify(service.requests[2]?.body.messages.at(-1))).toContain('还没有对 TA 说')
  expect(await replyTo(toUser, { toolCalls: [call()] }, {}, { toolCalls: [call()] }, {})).toEqual(['(空回复)', 4])

  expect(await replyTo(toUser, { text: '我记一下。', toolCalls: [call()] }, {})).toEqual(['我记一下。', 2])
  expect(await replyTo({}, { toolCalls: [call()] }, {})).toEqual(['(空回复)', 2])
  const hasSpoken = { ...toUser, toolExecutions: [{ name: 'send_voice_message', output: { ok: true } }] }
  expect(await replyTo(hasSpoken, { toolCalls: [call()] }, {})).toEqual(['(空回复)', 2])
  expect(runTool).toHaveBeenCalledTimes(6)
})

test('a tool call written as text runs, and only what is said beside it shows', async () => {
  const { rt, runTool, shown, stream } = openModels('ios')
  const written = { text: '我记一下。\n<tool_call>\n{"name":"memory_save","arguments":{"content":"猫"}}\n</tool_call>' }
  for (const ask of [() => stream(), () => rt.models.askModel('', hello)]) {
    service.script(written, { text: '记好了。' })
    expect((await ask()).text).toMatch(/^我记一下。\s*记好了。$/)
    expect(runTool).toHaveBeenLastCalledWith(tool('memory_save'), { content: '猫' }, expect.anything(), undefined)
  }
  expect(runTool).toHaveBeenCalledTimes(2)
  expect(shown.join('')).not.toContain('<')
})

test('where the first tag of the thoughts is missing, they show in the first reply at most', async () => {
  const { shown, stream } = openModels('android')
  service.script(...['先想想\n</think>\n在的', '再想想\n</think>\n在呢'].map((text) => ({ text })))
  expect(await stream()).toMatchObject({ text: '在的', thinking: '先想想' })
  shown.length = 0
  expect(await stream()).toMatchObject({ text: '在呢', thinking: '再想想' })
  service.script({ text: '想了很久', finishReason: 'length' }, { text: '想好了</think>在哦' }, { text: '早' })
  expect(await stream()).toMatchObject({ text: '在哦', thinking: '想好了' })
  expect(await stream()).toMatchObject({ text: '早', thinking: '' })
  expect(shown).toEqual(['在呢', '在哦', '早'])
})

test.each([
  ['deepseek', '<think>写在里面的</think>我在'],
  ['deepseek', '写在里面的\n</think>\n\n我在'],
  ['anthropic', '<thinking>写在里面的</thinking>我在'],
])('with thinking off, only what the model thinks inside its text is kept: %s, %j', async (type, text) => {
  const { rt, shown, stream } = openModels('web', { type, thinkingEnabled: false })
  const answer = { thinking: '另外想的', text }
  service.script(answer, answer)
  const kept = { text: '我在', thinking: '写在里面的' }
  expect(await stream()).toMatchObject(kept)
  expect(shown.at(-1)).toBe('我在')
  expect(await rt.models.askModel('', hello)).toMatchObject(kept)
})

test('on the iPhone a reply cut at its length runs no tool, and a refusal keeps the tools', async () => {
  const { runTool, stream } = openModels('ios')
  service.script({ toolCalls: [call()], finishReason: 'length' }, { error: { status: 400, message: 'No tools' } })
  await expect(stream()).rejects.toThrow('本轮工具尚未执行')
  await expect(stream()).rejects.toThrow('模型返回 400：No tools（本轮工具未被自动关闭）')
  expect(runTool).not.toHaveBeenCalled()
  expect(service.requests).toHaveLength(2)
})

test('a web view that cannot stop a request is not waited for', async () => {
  const { phone, stream } = openModels('web')
  Object.assign(phone, { pageFetch: () => new Promise(() => {}) })
  await expect(passUntil(phone, stream())).rejects.toThrow('模型等待超过 90 秒')

  const stop = new AbortController()
  const pull = () => stop.abort()
  Object.assign(phone, { pageFetch: async () => new Response(new ReadableStream({ pull }, { highWaterMark: 0 })) })
  await expect(stream({ signal: stop.signal })).rejects.toThrow('aborted')
})

test.each(['deepseek', 'anthropic'])('%s: no tool runs twice when a later request fails', async (type) => {
  const { phone, runTool, shown, stream } = openModels('android', { type })
  service.script(
    { text: '我记一下。', toolCalls: [call()] },
    { text: '记', error: { status: 503, message: 'overloaded' } },
    { text: '记好了。' },
  )
  const reply = await passUntil(phone, stream())
  expect(reply.text).toBe('我记一下。记好了。')
  expect(shown.at(-1)).toBe(reply.text)
  expect(runTool).toHaveBeenCalledTimes(1)
  expect(service.requests).toHaveLength(3)
})

const event = (data: object) => new TextEncoder().encode(`data: ${JSON.stringify(data)}\n\n`)
const FINISHED = event({ choices: [{ delta: { content: '我在' }, finish_reason: 'stop' }] })

test('usage that follows the reply is waited for a moment, where it was asked for', async () => {
  const kimi = openModels('web', { type: 'kimi' })
  const late = { text: '我在', usage: { prompt_tokens: 120, cached_tokens: 100 }, usageAfter: 30 }
  const never = { ...late, usageAfter: 60_000 }
  service.script(late, late, never)
  expect((await kimi.stream()).usage).toEqual({ tin: 120, tout: 0, cacheRead: 100, cacheWrite: 0 })
  expect(service.requests[0]?.body.prompt_cache_key).toBe('chat-1')
  expect((await openModels('web', { type: 'openrouter' }).stream()).usage.cacheRead).toBe(100)
  expect((await openModels('web', { type: 'gemini' }).stream()).usage.estimated).toBe(true)

  // No network here: the clock would run on while a busy machine is still connecting.
  const start = (body: ReadableStreamDefaultController) => body.enqueue(FINISHED)
  Object.assign(kimi.phone, { pageFetch: async () => new Response(new ReadableStream({ start })) })
  const waiting = kimi.stream()
  await kimi.phone.advance(1200)
  expect((await waiting).usage.estimated).toBe(true)
})

test('after the finish an error still counts, a lost connection does not', async () => {
  const finishedThen = (next: (controller: ReadableStreamDefaultController) => void) => {
    const { phone, stream } = openModels('web', { type: 'openrouter' })
    const start = (body: ReadableStreamDefaultController) => body.enqueue(FINISHED)
    Object.assign(phone, {
      pageFetch: async () => new Response(new ReadableStream({ start, pull: next }, { highWaterMark: 0 })),
    })
    return stream()
  }
  expect((await finishedThen((body) => body.error(new TypeError('terminated')))).text).toBe('我在')
  await expect(finishedThen((body) => body.enqueue(event({ error: { message: 'Cut' } })))).rejects.toThrow('Cut')
})

test.each([
  ['deepseek', 'deepseek-v4-flash', 'ios', 'memory_save', { tool_choice: 'auto' }],
  ['kimi', 'kimi-k2.6', 'android', 'memory_save', { tool_choice: 'auto' }],
  [
    'openai-compatible',
    'gpt-5.4',
    'web',
    'memory_save',
    { max_completion_tokens: 4096, tool_choice: { type: 'function' } },
  ],
  ['anthropic', 'claude-opus-4-7', 'ios', '', { thinking: { type: 'adaptive' } }],
] as const)(
  '%s, %s on %s: refused once, then asked in the form it takes',
  async (type, model, platform, requiredToolName, form) => {
    const streamed = openModels(platform, { type, model, thinkingEnabled: true })
    const { rt, lin } = openModels(platform, { type, model, thinkingEnabled: true })
    const ask = (options: ModelCallOptions = {}) => rt.models.askModel('', hello, '', { requiredToolName, ...options })
    service.script(...Array.from({ length: 5 }, () => ({ text: '我在' })))
    expect((await streamed.stream({ requiredToolName })).text).toBe('我在')
    await Promise.all([ask(), ask()])
    expect(service.requests).toHaveLength(6)
    await ask()
    await ask({ provider: { ...lin.provider, model: 'practice' } })
    const [usual, second, , , , , remembered, otherModel] = service.requests.map(({ body }) => body)
    for (const body of [second, remembered]) expect(body).toMatchObject({ ...form, tools: usual.tools })
    for (const body of [usual, otherModel]) expect(body).not.toMatchObject(form)
  },
)

test.each(['deepseek', 'anthropic'])('%s: the user begins a chat that the role has opened', async (type) => {
  const { rt } = openModels('web', { type })
  const asked: CallMessage = { role: 'assistant', content: '周六还是周日？', proactive: true }
  await rt.models.askModel('你是林', [asked, { role: 'user', content: '周日吧' }])
  const sent = service.requests[0]?.body.messages.slice(-3)
  expect(sent).toMatchObject([{ role: 'user' }, { content: '周六还是周日？' }, { content: '周日吧' }])
})

test.each(['deepseek-v4-flash', 'glm-5.2', 'qwen-plus'])(
  '%s sees no pictures, and is told of them in words',
  async (model) => {
    const { rt } = openModels('ios', { model })
    const image = 'data:image/png;base64,AAAA'
    const ask = () => rt.models.streamModel('', [{ role: 'user', content: '你看', image }])
    await ask()
    await ask()
    const words = '你看\n（发来了一张图片，但你看不到它）'
    expect(service.requests.map(({ body }) => body.messages.at(-1).content)).toEqual([expect.any(Array), words, words])
  },
)

test.each([
  ['deepseek', 400, 'Provider returned error', [true, false, true]],
  ['anthropic', 413, 'image exceeds 5 MB maximum', [true, false, true]],
  ['anthropic', 400, 'prompt is too long: 9000 tokens', [true, true]],
  ['deepseek', 500, 'Internal error', [true, true, true]],
])('%s refuses one picture with %i, %s: only that one goes unseen', async (type, status, message, seen) => {
  const { rt, phone } = openModels('ios', { type })
  const ask = () => rt.models.askModel('', [{ role: 'user', content: '你看', image: 'data:image/png;base64,AAAA' }], '')
  service.script({ error: { status, message } })
  await passUntil(phone, ask()).catch(() => {})
  await ask()
  const contents = service.requests.map(({ body }) => body.messages.at(-1).content)
  expect(contents.map(Array.isArray)).toEqual(seen)
  if (!seen[1]) expect(contents[1]).toContain('（发来了一张图片，但你看不到它）')
})

test.each(['deepseek', 'anthropic'])('%s takes only one picture: the newest', async (type) => {
  const { rt } = openModels('ios', { type })
  const image = 'data:image/png;base64,AAAA'
  service.script({ error: { status: 400, message: 'At most 1 image(s) may be provided in one request.' } })
  await rt.models.askModel('', [
    { role: 'user', content: '这件怎么样', image },
    { role: 'assistant', content: '好看' },
    { role: 'user', content: '哪件更好看', image },
  ])
  const picturesIn = ({ body }: { body: unknown }) => JSON.stringify(body).match(/AAAA|看不到它/g)
  expect(service.requests.map(picturesIn)).toEqual([
    ['AAAA', 'AAAA'],
    ['看不到它', 'AAAA'],
  ])
})

test.each([
  ['deepseek', 'length', 4096, 'the valid range of max_tokens is [1, 8192]'],
  ['siliconflow', 'length', 4096, 'max_total_tokens (33802) must be less than or equal to max_seq_len (32768)'],
  ['anthropic', 'max_tokens', 12_096, 'the valid range of max_tokens is [1, 8192]'],
])('%s: thoughts that leave no room get more, if the model has more', async (type, finishReason, usual, refusal) => {
  const { stream } = openModels('ios', { type, thinkingEnabled: true })
  const thoughtAway = { thinking: '想', finishReason }
  service.script(thoughtAway, { text: '我在' }, { text: '还在' })
  expect(await stream()).toMatchObject({ text: '我在', thinking: '' })
  await stream()
  service.script({ error: { status: 400, message: refusal } }, { text: '我在' })
  expect((await stream()).text).toBe('我在')
  const more = usual + 28_672
  expect(service.requests.map(({ body }) => body.max_tokens)).toEqual([usual, more, more, more, usual])
})

test('a reply that was cut off has more room when it is asked for again', async () => {
  const { stream } = openModels('ios')
  service.script({ text: '从前有', finishReason: 'length' }, { text: '从前有座山' })
  await expect(stream()).rejects.toThrow('模型输出达到长度上限')
  expect((await stream()).text).toBe('从前有座山')
  expect(service.requests.map(({ body }) => body.max_tokens)).toEqual([4096, 32_768])
})

test('a refusal that rewording does not end is told', async () => {
  const refusal = { error: { status: 400, message: 'Neither max_tokens nor max_completion_tokens' } }
  service.script(refusal, refusal)
  await expect(openModels('ios').stream()).rejects.toThrow('Neither')
  expect(service.requests).toHaveLength(2)
})

test.each([
  ['gemini', 'gemini-3.5-flash'],
  ['openrouter', 'google/gemini-3-pro'],
])('%s, %s: two tools in one reply both run, and their results are taken', async (type, model) => {
  const { runTool, stream } = openModels('web', { type, model })
  service.script({ toolCalls: [call(), call('control_device', { level: 1 })] }, { text: '好了' })
  expect((await stream()).text).toBe('好了')
  expect(runTool.mock.calls.map((args: unknown[]) => args[1])).toEqual([{ content: '猫' }, { level: 1 }])
})

test('a connection test tells what the service says of a wrong key, and waits for a slow one', async () => {
  const { rt, phone } = openModels('web')
  for (const model of ['gemini-3.5-flash', 'mistral-small', 'deepseek-ai/DeepSeek-V4']) {
    service.script({ error: { status: 400, message: 'API key not valid' } })
    await expect(rt.models.testProvider({ model }), model).rejects.toThrow('API key not valid')
  }
  phone.answers.http = async () => {
    await new Promise<void>((resolve) => phone.clock.after(89_000, resolve))
    return Response.json({ choices: [{ message: { content: '连接成功' } }] })
  }
  expect(await passUntil(phone, rt.models.testProvider())).toBe('连接成功')
})

test('a piece of a long reply costs no more than one of a short reply', async () => {
  const { stream } = openModels('android')
  const sentences = Array.from({ length: 20_000 }, (_, at) => `这是第${at}句话，说给你听。`)
  service.script({ text: '先查一下。', toolCalls: [call()] }, { text: sentences })
  // The time of this process alone: on a busy computer the wall clock measures the others.
  const start = process.cpuUsage()
  const reply = await stream()
  expect(reply.text).toHaveLength(sentences.join('').length + 5)
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(8000)
})

test('malformed tool arguments reach the model as a failure, not the tool', async () => {
  const { runTool, stream } = openModels('web')
  service.script({ toolCalls: [call('memory_save', '{"content":"猫')] }, { text: '没记成。' })
  expect((await stream()).toolExecutions).toMatchObject([
    { output: { ok: false, error: expect.stringContaining('工具参数') } },
  ])
  expect(runTool).not.toHaveBeenCalled()
  expect(service.requests[1]?.body.messages.at(-2).tool_calls[0].function.arguments).toBe('{}')
})

test.each([
  [503, 'Service unavailable', [2, 2]],
  [429, '该模型当前访问量过大，请您稍后再试', [2, 2]],
  [429, '余额不足或无可用资源包', [2]],
  [401, 'Invalid key', [2]],
  [400, 'This model has a maximum context length of 8192', [2]],
  [400, 'request (20503 tokens) exceeds the available context size (16384 tokens)', [2]],
  [503, 'Function calling is not supported', [2, undefined]],
  [500, 'Internal error', [2, 2]],
  [422, 'Unprocessable', [2, undefined]],
])('refused with %i, %s: the tools go only if they may be why', async (status, message, toolCounts) => {
  for (const streamed of [true, false]) {
    const { rt, phone, stream } = openModels('android')
    const asked = service.requests.length
    service.script({ error: { status, message } })
    const options = { systemWithoutTools: () => '没有工具' }
    const work = streamed ? stream(options) : rt.models.askModel('你是林', hello, '', options)
    const outcome = await passUntil(phone, work).then(() => 'answered', String)
    if (toolCounts.length === 1) expect(outcome).toContain(message)
    else expect(outcome).toBe('answered')
    const bodies = service.requests.slice(asked).map(({ body }) => body)
    expect(bodies.map(({ tools }) => tools?.length)).toEqual(toolCounts)
    for (const { tools, messages } of bodies) expect(messages[0].content).toBe(tools ? '你是林' : '没有工具')
  }
})

test.each(['web', 'android', 'ios'] as const)('on %s a busy service is waited for with all tools', async (platform) => {
  const { phone, stream } = openModels(platform, { type: 'glm' })
  service.script({ error: { status: 429, message: '请您稍后再试' } }, { error: { status: 529, message: '服务异常' } })
  await passUntil(phone, stream())
  expect(service.requests.map(({ body }) => body.tools?.length)).toEqual([2, 2, 2])
})

test('a busy service is asked for a whole reply twice, and only where tools are offered', async () => {
  const { rt, phone } = openModels('ios')
  const busy = { error: { status: 503, message: 'busy' } }
  service.script(busy, busy)
  await expect(passUntil(phone, rt.models.askModel('', hello))).rejects.toThrow('busy')
  service.script(busy)
  await expect(rt.models.askModel('', hello, '', { tools: false })).rejects.toThrow('busy')
  expect(service.requests.map(({ body }) => body.tools?.length)).toEqual([2, 2, undefined])
})

test('a service without tools is asked again without them; more rounds than allowed end the call', async () => {
  const { phone, stream } = openModels('web')
  const unsupported = vi.fn()
  phone.events.on('morvik-ble-tool-unsupported', unsupported)
  service.script({ error: { status: 404, message: 'No endpoints found that support tool use' } }, { text: '我在' })
  expect((await stream()).text).toBe('我在')
  expect(service.requests.map(({ body }) => body.tools?.length)).toEqual([2, undefined])
  expect(unsupported).toHaveBeenCalledTimes(1)

  service.script(...Array.from({ length: 6 }, () => ({ toolCalls: [call()] })))
  await expect(stream()).rejects.toThrow('工具调用轮次过多，已安全停止')
  expect(service.requests).toHaveLength(7)
})

test('in the phone apps a reply that the page may not read comes through the phone, and goes on where it was', async () => {
  const { phone, runTool, shown, stream } = openModels('ios')
  let blocked = false
  Object.assign(phone, {
    pageFetch: async (url: string, init: RequestInit) => {
      if (blocked) throw new TypeError('Load failed')
      blocked = true
      return fetch(url, init)
    },
  })
  service.script({ text: '我记一下。', toolCalls: [call()] }, { text: '我记一下。记好了。', thinking: '好' })
  expect((await stream()).text).toBe('我记一下。记好了。')
  expect(shown.at(-1)).toBe('我记一下。记好了。')
  expect(runTool).toHaveBeenCalledTimes(1)
  expect(service.requests.map(({ body }) => body.stream)).toEqual([true, undefined])

  const web = openModels('web')
  Object.assign(web.phone, { pageFetch: () => Promise.reject(new TypeError('Failed to fetch')) })
  await expect(web.stream()).rejects.toThrow('没有收到模型服务的回答')
})

test('a stopped call reads no further, runs no further tool and is rejected', async () => {
  const { runTool, stream, rt } = openModels('web')
  const stop = new AbortController()
  service.script({ text: '我在这里一直等着你回来', breaks: 'silence' })
  await expect(stream({ signal: stop.signal, onDelta: () => stop.abort() })).rejects.toThrow('aborted')
  await expect.poll(() => service.requests[0]?.brokenOff).toBe(true)

  const second = new AbortController()
  runTool.mockImplementation(async () => second.abort())
  service.script({ toolCalls: [call(), call()] })
  const toolExecutions: ModelCallOptions['toolExecutions'] = []
  await expect(rt.models.askModel('', hello, '', { signal: second.signal, toolExecutions })).rejects.toThrow('aborted')
  expect(toolExecutions).toHaveLength(1)
  expect(service.requests).toHaveLength(2)
})

test.each(['deepseek', 'anthropic'])(
  '%s: a whole reply stays as written; one in rounds says all of it once',
  async (type) => {
    for (const platform of ['web', 'android'] as const) {
      const { rt, stream } = openModels(platform, { type })
      const ask = async () => (await rt.models.askModel('', hello)).text
      const list = '[\n"#ffffff",\n"#ffffff"\n]'
      service.script({ text: list })
      expect(await ask()).toBe(list)
      service.script({ text: '林：等我看一眼表，', toolCalls: [call()] }, { text: '林：等我看一眼表，十二点半' })
      expect(await ask()).toBe('林：等我看一眼表，十二点半')
      service.script({ text: '好', toolCalls: [call()] }, { text: '好了，记下了' })
      expect(await ask()).toBe('好了，记下了')
      service.script(
        { text: '*点头*', toolCalls: [call()] },
        { text: '*笑*查到了。', toolCalls: [call()] },
        { text: '1. 买花' },
      )
      expect(await ask()).toBe('*点头*\n*笑*查到了。\n1. 买花')
      service.script(
        { text: 'PASS', toolCalls: [call()] },
        { text: '她生气了', toolCalls: [call()] },
        { text: '- 买花' },
      )
      expect(await ask()).toBe('她生气了\n- 买花')
      for (const answer of [ask, async () => (await stream()).text]) {
        const rounds = ['【心情 高兴】', '想看表。*看表*', '“I came back.”']
        service.script(...rounds.map((text) => ({ text, toolCalls: [call()] })), { text: 'Good night.' })
        expect(await answer()).toBe('【心情 高兴】\n想看表。*看表*\n“I came back.”\nGood night.')
        const story = ['雪停了。\n\n掌门：“你不该来。”', '阿宁：“我已经来了，', '就不走。”']
        service.script(...story.map((text) => ({ text, toolCalls: [call()] })), { text: '\n\n灯灭了。' })
        expect(await answer()).toBe('雪停了。\n\n掌门：“你不该来。”\n阿宁：“我已经来了，就不走。”\n\n灯灭了。')
      }
    }
  },
)

test('on Android a claim without a tool is questioned once, and what was not read yet gives way', async () => {
  const { rt, stream } = openModels('android')
  const claim = { text: '已经帮你保存好了' }
  service.script(claim, { text: '对不起，其实还没有存。' })
  expect(await rt.models.askModel('', hello)).toMatchObject({ text: '对不起，其实还没有存。' })
  const reminder = { role: 'user', content: expect.stringContaining('「已经帮你保存好了」') }
  expect(service.requests.at(-1)?.body.messages.slice(1)).toEqual([...hello, reminder])
  service.script(claim, { text: '我现在存。', toolCalls: [call()] }, { text: '存好了，是个好故事。' })
  expect(await stream()).toMatchObject({ text: '已经帮你保存好了\n我现在存。存好了，是个好故事。' })
  // Who says it again, or nothing at all, has not taken it back.
  for (const answer of [claim, {}]) {
    service.script(claim, answer)
    expect(await rt.models.askModel('', hello)).toMatchObject({ ...claim, unexecuted: true })
  }
  service.script(claim, { error: { status: 400, message: '忙' } })
  expect(await rt.models.askModel('', hello), 'nobody could be asked').not.toHaveProperty('unexecuted')
  const asked = service.requests.length
  service.script(claim, claim)
  expect(await rt.models.askModel('', hello, '', { tools: false })).not.toHaveProperty('unexecuted')
  expect(await stream({ actedBefore: true })).not.toHaveProperty('unexecuted')
  expect(service.requests).toHaveLength(asked + 2)
})

test('on Android a promise to wake the user is questioned when no reminder was set for it', async () => {
  const { rt, runTool } = openModels('android')
  const wish: CallMessage[] = [
    { role: 'user', content: '明早四点叫我' },
    { role: 'user', content: '睡了啊' },
  ]
  const promise = { text: '好，明早四点叫你。' }
  const set = { toolCalls: [call('reminder_create', { title: '起床', at: '2026-03-04T04:00:00+08:00' })] }
  const asked = service.requests.length
  service.script(promise)
  expect(await rt.models.askModel('', wish), 'it has no such tool').toMatchObject(promise)
  rt.toolList.listAllTools = async () => [tool('reminder_create')]
  const later: CallMessage[] = [...wish, { role: 'assistant', content: '设好了。' }, { role: 'user', content: '晚安' }]
  service.script(promise)
  expect(await rt.models.askModel('', later), 'it was set before').toMatchObject(promise)
  expect(service.requests).toHaveLength(asked + 2)

  service.script(promise, set, { text: '设好了，四点叫你。' })
  expect(await rt.models.askModel('', wish)).toMatchObject({ text: '设好了，四点叫你。' })
  expect(runTool).toHaveBeenCalledTimes(1)
  service.script(promise, { text: 'PASS' })
  expect(await rt.models.askModel('', wish)).not.toHaveProperty('unexecuted')
})

test('on Android the words stand, and nothing more is shown, when the model says what they were about', async () => {
  const own = { text: '刚把论文改好了。' }
  const answer = { text: '我说的是论文。</think>「PASS」\n<desire/>', thinking: '系统提醒我' }
  for (const takesTools of [true, false]) {
    const { rt, shown, stream } = openModels('android', { thinkingEnabled: true })
    const onThinking = vi.fn()
    const refusal = { error: { status: 404, message: 'No endpoints found that support tool use' } }
    service.script(...(takesTools ? [] : [refusal]), own, answer)
    const reply = await stream({ onThinking })
    expect(reply).toMatchObject({ ...own, thinking: '' })
    expect(reply).not.toHaveProperty('unexecuted')
    expect([shown.at(-1), onThinking.mock.calls]).toEqual([own.text, []])
    service.script(own, answer)
    expect(await rt.models.askModel('', hello)).toMatchObject(own)
  }
})

test.each(['deepseek', 'anthropic'])(
  '%s: what was said beside a tool call is told before the next round',
  async (type) => {
    const { phone, shown, stream } = openModels('ios', { type })
    if (type === 'deepseek') Object.assign(phone, { pageFetch: () => Promise.reject(new TypeError('Load failed')) })
    service.script({ text: '小舟。记住了。', toolCalls: [call()] }, { error: { status: 400, message: '余额不足' } })
    await expect(stream()).rejects.toThrow('余额不足')
    expect(shown).toEqual(['小舟。记住了。'])
  },
)

test('on Android the hidden tag is taken out of the reply', async () => {
  const { rt } = openModels('android')
  const shown: string[] = []
  const onDelta = (piece: string) => shown.push(piece)
  service.script({ text: '晚安。\n<desire delta="+3" event="none" note="想你"/>' })
  const reply = await rt.models.streamWithDesireTag('', hello, 'c1', { onDelta })
  expect(reply).toMatchObject({ text: '晚安。', desireTag: { delta: 3, event: 'none', note: '想你' } })
  expect(shown.join('').trim()).toBe('晚安。')

  const tag = '\n<desire delta="+3" event="none" note=""/>'
  service.script({ text: `我记一下。${tag}`, toolCalls: [call()] }, { text: `记好了。\n😘${tag}` })
  expect((await rt.models.streamWithDesireTag('', hello, 'c1')).text).toMatch(/^我记一下。\s*记好了。\n😘$/)
})

test('on Android, too, thoughts without a first tag are gone before a tool runs', async () => {
  const { rt, runTool } = openModels('android')
  let shown = ''
  const onDelta = (_piece: string, fullText: string) => {
    shown = fullText
  }
  runTool.mockImplementation(async () => shown)
  service.script({ text: '先想想\n</think>', toolCalls: [call()] }, { text: '在的' })
  await rt.models.streamWithDesireTag('', hello, 'c1', { onDelta })
  expect([await runTool.mock.results[0]?.value, shown]).toEqual(['', '在的'])
})

test('a role is asked with its own service, only the tools named, and what a minor must not meet', async () => {
  const { rt, lin } = openModels('web')
  const su = { ...lin, id: 'su', provider: { ...lin.provider, model: 'practice-slow', thinkingEnabled: false } }
  service.script({ text: '一' }, { text: '二' }, { text: '三' })
  await rt.models.askAsCharacter(su, '', '嗨', 'k', { allowedToolNames: ['memory_save'] })
  await rt.models.askAsCharacter(su, '评分', '嗨', 'k')
  expect(service.requests[1]?.body.messages[0].content).toMatch(/^评分\n\n【未成年】/)
  expect(await rt.models.testProvider({ model: 'other' })).toBe('三')
  expect(service.requests.map(({ body }) => [body.model, body.tools?.length])).toEqual([
    ['practice-slow', 1],
    ['practice-slow', undefined],
    ['other', undefined],
  ])
  await expect(rt.models.testProvider({ apiKey: ' ' })).rejects.toThrow('请先在「角色与模型」中填写 API Key')
  for (const baseUrl of [' ', 'api.example.com/v1']) {
    await expect(rt.models.testProvider({ type: 'openai-compatible', baseUrl })).rejects.toThrow('填写服务地址')
    await expect(rt.models.listModels({ ...lin.provider, baseUrl })).rejects.toThrow('填写服务地址')
  }
})

test('every call tells once of a minor who takes part', async () => {
  const { rt, lin, stream } = openModels('web')
  await rt.models.askModel('任务', hello)
  await rt.models.askModel('任务', hello, '', { roleId: 'su' })
  await rt.models.askModel(`${MINOR_RULE}任务`, hello, '', { roleId: 'su', participantIds: ['su'] })
  await rt.models.askAsCharacter(lin, '任务', '嗨', 'k', { participantIds: ['lin', 'su'] })
  await stream({ participantIds: ['su'] })
  const told = service.requests.map(({ body }) => body.messages[0].content.split(MINOR_RULE).length - 1)
  expect(told).toEqual([0, 1, 1, 1, 1])
})

test('a call ends at its time limit, also when the HTTP stack ignores the signal', async () => {
  const { rt, phone, lin, runTool } = openModels('android')
  const requests: { signal?: AbortSignal | null; answer(response: Response): void }[] = []
  const http: HttpFetch = (_url, init) => new Promise((answer) => requests.push({ signal: init?.signal, answer }))
  Object.assign(phone, { fetch: http })
  const failures: unknown[] = []
  rt.models.askModel('', hello, '', { timeLimitMs: 20_000 }).catch((error) => failures.push(error))
  await phone.advance(0)
  rt.models.askAsCharacter(lin, '', '嗨', 'k').catch((error) => failures.push(error))
  await phone.advance(90_000)
  expect(failures).toMatchObject([{ code: 'model_timeout', message: expect.stringContaining('20 秒') }])
  expect(requests.map(({ signal }) => signal?.aborted)).toEqual([true, false])
  const tool_calls = [{ id: 'a', function: { name: 'memory_save', arguments: '{}' } }]
  requests[0]?.answer(Response.json({ choices: [{ message: { tool_calls } }] }))
  await phone.advance(90_000)
  expect(failures).toHaveLength(2)
  expect(runTool).not.toHaveBeenCalled()
})

test('the phone asks in the place of the page, but not a second time where the page gets through', async () => {
  const { rt, phone } = openModels('android')
  const ask = () => rt.models.askModel('', hello, '', { browserTransport: true })
  const { pageFetch } = phone
  const failing = { pageFetch: () => Promise.reject(new TypeError('Failed to fetch')) }
  Object.assign(phone, failing)
  await ask()
  Object.assign(phone, { pageFetch })
  await ask()
  Object.assign(phone, failing)
  await expect(ask()).rejects.toThrow('没有收到模型服务的回答')
  expect(service.requests).toHaveLength(2)
})

test('lists models in every form that services know', async () => {
  const { rt, phone } = openModels('web')
  const ask = () => rt.models.listModels({ type: 'glm', baseUrl: `${service.baseUrl}/`, apiKey: 'any' })
  expect(await ask()).toContain('practice')
  for (const body of [['a'], { data: [{ id: 'a' }, {}] }, { models: [{ name: 'a' }] }]) {
    phone.answers.http = async () => Response.json(body)
    expect(await ask()).toEqual(['a'])
  }
  phone.answers.http = async () => Response.json({ data: [] })
  await expect(ask()).rejects.toThrow('没有解析到可用模型')
  phone.answers.http = async () => new Response('<html>', { status: 500 })
  await expect(ask()).rejects.toThrow('HTTP 500')
})
