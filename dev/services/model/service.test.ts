import { afterEach, beforeEach, expect, test } from 'vitest'
import { type ModelService, startModelService } from './service'

let service: ModelService
beforeEach(async () => {
  service = await startModelService()
})
afterEach(() => service.close())

const ask = (body: object, path = '/chat/completions') =>
  fetch(service.baseUrl + path, {
    method: 'POST',
    headers: { Authorization: 'Bearer any', 'Content-Type': 'application/json' },
    body: JSON.stringify({ model: 'practice', max_tokens: 4096, ...body }),
  })

const says = (content: string) => ({ role: 'user', content })

const events = (stream: string) =>
  stream
    .split('\n\n')
    .filter((event) => event.startsWith('data: {'))
    .map((event) => JSON.parse(event.slice(6)))

interface Delta {
  content?: string
  reasoning_content?: string
  tool_calls?: { function: { arguments: string } }[]
}

const MEMORY = { type: 'object', properties: { content: { type: 'string' } }, required: ['content'] }

test('a stream carries thinking, text, tool calls as given, and usage', async () => {
  service.script({
    thinking: '想一想',
    text: '你好呀，今天好吗',
    toolCalls: [{ name: 'memory_save', arguments: '{"con' }],
  })
  const stream = events(
    await (await ask({ messages: [says('嗨')], stream: true, stream_options: { include_usage: true } })).text(),
  )
  const joined = (read: (delta: Delta) => string | undefined) =>
    stream.map((event) => read(event.choices[0].delta) ?? '').join('')
  expect(joined((delta) => delta.reasoning_content)).toBe('想一想')
  expect(joined((delta) => delta.content)).toBe('你好呀，今天好吗')
  expect(joined((delta) => delta.tool_calls?.[0]?.function.arguments)).toBe('{"con')
  expect(stream.at(-1)).toMatchObject({
    choices: [{ finish_reason: 'tool_calls' }],
    usage: { total_tokens: expect.any(Number) },
  })
})

test.each([
  ['dropped connection', true, 'terminated'],
  ['dropped connection', false, 'terminated'],
  ['half an event', false, 'JSON'],
] as const)('%s (streamed: %s)', async (breaks, stream, message) => {
  service.script({ text: '我在', breaks })
  const response = await ask({ messages: [says('嗨')], stream })
  await expect(response.json()).rejects.toThrow(message)
})

test('silence lasts until the client leaves', async () => {
  service.script({ breaks: 'silence' })
  const leave = new AbortController()
  const reply = fetch(`${service.baseUrl}/chat/completions`, {
    method: 'POST',
    headers: { Authorization: 'Bearer any' },
    body: JSON.stringify({ model: 'practice', messages: [says('在吗')], stream: true }),
    signal: leave.signal,
  })
  await expect.poll(() => service.requests).toHaveLength(1)
  leave.abort()
  await expect(reply).rejects.toThrow('aborted')
  await expect.poll(() => service.requests[0]?.brokenOff).toBe(true)
})

test('by itself it calls the tool that the user plainly asks for, then speaks of the result', async () => {
  const tools = [{ name: 'memory_save', input_schema: MEMORY }]
  const question = says('[10月8日 周四 21:05] 记住我不吃香菜')
  const first = await (await ask({ messages: [question], tools }, '/messages')).json()
  expect(first).toMatchObject({
    stop_reason: 'tool_use',
    content: [{ text: '等我一下' }, { name: 'memory_save', input: { content: '记住我不吃香菜' } }],
  })
  const unanswered = await ask({ messages: [question, { role: 'assistant', content: first.content }] }, '/messages')
  expect(unanswered.status).toBe(400)
  const results = [{ type: 'tool_result', tool_use_id: first.content[1].id, content: '{"ok":true}' }]
  const second = await ask(
    { messages: [question, { role: 'assistant', content: first.content }, { role: 'user', content: results }], tools },
    '/messages',
  )
  expect((await second.json()).content[0].text).toContain('记好了')

  const clock = '{"iso":"2026-10-08T13:05:00.000Z","display":"2026年10月8日 周四 21:05"}'
  const told = await ask({ messages: [says('几点了'), { role: 'tool', tool_call_id: 'a', content: clock }] })
  expect((await told.json()).choices[0].message.content).toContain('21:05')
})

test.each([
  ['十分钟后提醒我喝水', 10],
  ['2小时后提醒我喝水', 120],
])('by itself it understands when to remind: %s', async (text, minutes) => {
  const tools = [{ name: 'reminder_create', input_schema: { type: 'object' } }]
  const { content } = await (await ask({ messages: [says(text)], tools }, '/messages')).json()
  const call = content.find(({ type }: { type: string }) => type === 'tool_use')
  expect(call.input.title).toBe('喝水')
  expect((Date.parse(call.input.at) - Date.now()) / 60_000).toBeCloseTo(minutes, 0)

  const system = `你在聊天。\n\n【已经做过】做成的事不要再做一次：\nreminder_create {"ok":true}`
  const anew = await (await ask({ system, messages: [says(text)], tools }, '/messages')).json()
  expect(anew).toMatchObject({ stop_reason: 'end_turn', content: [{ text: '提醒设好了，到时候我叫你。' }] })
})

test('by itself it knows the time that is named, by the clock of the phone', async () => {
  const tools = [{ name: 'reminder_create', input_schema: { type: 'object' } }]
  const sent = new Date(Date.now() + 5 * 3_600_000 + 30 * 60_000)
  const [hours, minutes] = [sent.getUTCHours(), sent.getUTCMinutes()]
  const stamp = `[12月30日 周三 ${hours}:${String(minutes).padStart(2, '0')}]`
  const days: Record<string, [days: number, hour: number]> = {
    明天早上八点半提醒我吃药: [1, 8.5],
    '早，提醒我后天晚上10:30吃药': [2, 22.5],
    周六下午三点提醒我吃药: [3, 15],
    下周一提醒我吃药: [5, 9],
    明晚十二点提醒我吃药: [1, 24],
  }
  for (const [text, [day, hour]] of Object.entries(days)) {
    const { content } = await (await ask({ messages: [says(`${stamp} ${text}`)], tools }, '/messages')).json()
    const { title, at } = content.find(({ type }: { type: string }) => type === 'tool_use').input
    const ahead = (day * 24 + hour - hours) * 60 - minutes
    expect([title, (Date.parse(at) - Date.now()) / 60_000 - ahead]).toEqual(['吃药', expect.closeTo(0, -0.5)])
  }
})

test('by itself it never says the same twice in a row, and keeps to the persona', async () => {
  const content = '一个活泼的天文系学长。\n\n你的名字是「沈砚」。\n\n【User 本人设定】嘴硬心软'
  const system = { role: 'system', content }
  const replies: string[] = []
  for (let turn = 0; turn < 8; turn++) {
    const reply = await (await ask({ messages: [system, says('你叫什么')] })).json()
    replies.push(reply.choices[0].message.content)
  }
  expect(replies.every((reply, at) => reply.includes('沈砚') && reply !== replies[at - 1])).toBe(true)
  expect(replies[0]).toContain('来啦')
})

test('pages of other origins may read the replies, unless that is switched off', async () => {
  const preflight = (baseUrl: string) =>
    fetch(`${baseUrl}/chat/completions`, {
      method: 'OPTIONS',
      headers: { 'Access-Control-Request-Headers': 'authorization,content-type' },
    })
  expect(Object.fromEntries((await preflight(service.baseUrl)).headers)).toMatchObject({
    'access-control-allow-origin': '*',
    'access-control-allow-headers': 'authorization,content-type',
  })
  const closed = await startModelService({ cors: false })
  expect((await preflight(closed.baseUrl)).headers.has('access-control-allow-origin')).toBe(false)
  await closed.close()
})
