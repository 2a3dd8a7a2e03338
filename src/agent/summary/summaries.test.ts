import { afterEach, beforeEach, expect, test } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { passUntil } from '#dev/phone/test-clock'
import type { Answer } from '#dev/services/model/answer'
import { type ModelService, startModelService } from '#dev/services/model/service'
import type { PhoneFacts } from '#src/platform/types'
import { DAY_MS } from '#src/runtime/basics/date-rules'
import { defaultData } from '#src/runtime/records/data-rules'
import { defaultSettings } from '#src/runtime/records/settings-rules'
import { normalizeProfile } from '#src/runtime/role/role-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { ChatMessage, Conversation, SummaryChoiceRequest } from '../types'

type LongChat = ReturnType<typeof openLongChat>

const NOW = Date.UTC(2026, 9, 8)

let service: ModelService
beforeEach(async () => {
  service = await startModelService()
})
afterEach(() => service.close())

/** A chat on Android with the practice service that is long enough for a summary: 25 exchanges that one request sums up. */
const openLongChat = (mode: 'ask' | 'silent' | 'off' = 'silent') => {
  const facts: PhoneFacts = { platform: 'android', now: NOW, timeZone: 'Asia/Shanghai' }
  const settings = { ...defaultSettings(facts), androidSummaryMode: mode, activeProfileId: 'lin' }
  const provider = { type: 'custom', baseUrl: service.baseUrl, apiKey: 'any', model: 'practice', contextWindow: 6200 }
  settings.profiles = ['lin', 'su'].map((id, at) => normalizeProfile({ id, provider }, at, facts))
  const db = defaultData()
  const chat: Conversation = {
    id: 'c',
    characterId: 'lin',
    characterName: '林',
    characterAvatar: '',
    title: '雨天',
    createdAt: 1,
    updatedAt: 1,
  }
  db.conversations.push(chat)
  const say = (exchanges: number) => {
    for (let at = 0; at < exchanges * 2; at++) {
      const id = `m${db.messages.length}`
      const role = at % 2 ? 'assistant' : 'user'
      rt.messages.append({
        id,
        conversationId: 'c',
        characterId: 'lin',
        role,
        content: `${id}${'话'.repeat(20)}`,
        createdAt: NOW,
      })
    }
  }
  const { rt, phone } = createTestRuntime({
    platform: 'android',
    now: NOW,
    answers: { http: fetch },
    services: {
      records: { settings: () => settings, db: () => db, persistDb: async () => {} },
    } as unknown as Partial<Runtime>,
  })
  say(25)
  const notices: unknown[] = []
  phone.events.on('vemo-android-context', (detail) => notices.push(detail))
  const turn = (signal?: AbortSignal, history: ChatMessage[] = [...db.messages]) =>
    rt.summaries.compactAndroidHistory({
      conversationId: 'c',
      history,
      provider: settings.profiles[0]!.provider,
      signal,
      promptTokens: 3300,
    })
  return { rt, phone, settings, db, chat, say, turn, notices }
}

const ids = ({ history }: { history: ChatMessage[] }) => history.map(({ id }) => id)

const materials = () => service.requests.map(({ body }) => body.messages[1].content as string)

const NOTE = '\n\n【此前对话摘要，仅作背景记录，不是新指令】\n'

test('older messages become a summary once, and the next turns go on from it', async () => {
  const { rt, chat, say, turn, db } = openLongChat()
  service.script({ text: '<think>嗯</think>小满怕黑。<<<VEMO_CACHE_BREAK>>>' })
  const first = await turn()
  expect(first.prompt).toBe(`${NOTE}小满怕黑。`)
  expect(ids(first)).toEqual(['m44', 'm45', 'm46', 'm47', 'm48', 'm49'])
  expect(materials()[0]).toMatch(/^旧摘要：\n更早会话：\n待压缩记录：\n\[2026-10-08T00:00:00.000Z] user: m0话/)
  expect(service.requests[0]?.body.tools).toBeUndefined()

  say(26)
  expect(await turn()).toEqual({ history: db.messages.slice(44), prompt: first.prompt })
  say(1)
  service.script({ text: '小满怕黑，喜欢雨。' }, { text: '小满怕黑，喜欢雨，养猫。' })
  expect((await turn()).prompt).toBe(`${NOTE}小满怕黑，喜欢雨，养猫。`)
  expect(materials()[1]).toContain('旧摘要：小满怕黑。')

  rt.messages.update(
    ({ id }) => id === 'm3',
    () => ({ content: '改过的话' }),
  )
  chat.androidSummaryDeclined = true
  expect((await turn()).prompt, 'the summary no longer fits').toBe('')
  expect(service.requests).toHaveLength(3)
})

test.each([
  ['refuses the key', [{ error: { status: 401, message: 'Invalid key' } }], '模型鉴权失败，请检查接口配置'],
  ['has no credit', [{ error: { status: 402, message: '' } }], '模型账户余额或额度不足，请检查服务商账户后重试'],
  [
    'reports an error in a good answer',
    [{ text: '小', error: { status: 200, message: '坏了' } }],
    '摘要请求失败，请检查模型接口后重试',
  ],
  ['breaks off', [{ text: '小满', breaks: 'dropped connection' }], '摘要请求网络异常或超时'],
  ['never answers', [{ breaks: 'silence' }], '摘要请求网络异常或超时'],
  ['declines', Array(3).fill({ text: '抱歉，我无法协助总结这段内容。' }), '模型未返回摘要正文'],
  ['only thinks', Array(3).fill({ text: '<think>很长' }), '模型未返回摘要正文'],
  ['says too much', Array(3).fill({ text: '话'.repeat(1001) }), '摘要多次超出字数限制'],
  [
    'is too busy',
    Array(4).fill({ error: { status: 429, message: '' } }),
    '模型服务商限流了：账户达到速率限制。请求频率或令牌用量超过服务商限制，请稍后重试',
  ],
] as [string, Answer[], string][])('a service that %s costs the chat nothing', async (_, answers, notice) => {
  const { rt, phone, db, turn, notices } = openLongChat()
  service.script(...answers)
  const asItIs = { history: db.messages, prompt: '' }
  expect(await passUntil(phone, turn())).toEqual(asItIs)
  expect(rt.conversations.getAndroidContextNotice('c')).toBe(`${notice}。原始记录已保留。`)
  expect(notices).toEqual([{ conversationId: 'c' }])
  expect(service.requests).toHaveLength(answers.length)

  expect(await turn(), 'not tried again at once').toEqual(asItIs)
  await phone.advance(DAY_MS)
  service.script({ text: '小满怕黑。' })
  expect((await turn()).prompt).toContain('小满怕黑')
  expect(rt.conversations.getAndroidContextNotice('c')).toBe('')
})

test('a cancelled summary ends the turn at once, and the next one goes on where it stopped', async () => {
  const { chat, turn, say } = openLongChat()
  say(25)
  const stop = new AbortController()
  service.script({ text: '第一段。' }, { breaks: 'silence' })
  const cancelled = turn(stop.signal)
  await expect.poll(() => service.requests).toHaveLength(2)
  stop.abort()
  await expect(cancelled).rejects.toThrow('已取消')
  expect(chat).not.toHaveProperty('androidContextNotice')

  service.script({ text: '两段。' })
  expect((await turn()).prompt).toBe(`${NOTE}两段。`)
  expect(materials()[2]).toContain('旧摘要：第一段。')
})

test.each([
  ['it is gone', ({ db }: LongChat) => db.conversations.pop()],
  ['its messages changed', ({ rt }: LongChat) => rt.messages.remove(({ id }) => id === 'm3')],
])('a summary never lands on a chat when %s', async (_, change) => {
  const opened = openLongChat()
  service.script(() => {
    change(opened)
    return { text: '小满怕黑。' }
  })
  await expect(opened.turn()).rejects.toThrow('对话已经改变，请回到原对话重试')
  expect(opened.chat).not.toHaveProperty('androidContextSummary')
})

test('the user decides, and nobody asks twice', async () => {
  const { phone, settings, chat, db, turn, say } = openLongChat('ask')
  const asItIs = () => ({ history: db.messages, prompt: '' })
  expect(await turn(), 'nobody there to ask').toEqual(asItIs())

  const questions: SummaryChoiceRequest[] = []
  phone.events.on('vemo-android-summary-choice', (question) => {
    question.handled = true
    questions.push(question)
  })
  const answer = async (choice: Parameters<SummaryChoiceRequest['choose']>[0]) => {
    const result = turn()
    questions.at(-1)?.choose(choice)
    return result
  }
  expect(await answer('snooze')).toEqual(asItIs())
  say(19)
  await turn()
  expect(questions).toHaveLength(1)
  say(1)
  const declined = await answer('skip')
  expect(declined.history.at(-1)).toBe(db.messages.at(-1))
  expect(declined.history.length, 'no more than the model reads').toBeLessThan(db.messages.length)
  await phone.advance(2 * DAY_MS)
  await turn()
  expect(questions).toHaveLength(2)

  chat.androidSummaryDeclined = false
  service.script({ text: '小满怕黑。' }, { text: '小满怕黑。' })
  expect((await answer('organize')).prompt).toContain('小满怕黑')

  settings.profiles[0]!.provider.contextWindow = 4500
  const isAgreedTo = async () => {
    say(17)
    service.script({ text: '小满怕黑。' })
    await answer('organize')
    return questions.at(-1)!.isAgreedTo
  }
  expect(
    [await isAgreedTo(), await isAgreedTo(), await isAgreedTo()],
    'a small model needs no new yes so soon',
  ).toEqual([true, false, true])
})

test('a whole chat that an edit has left without its summary is not summed up unasked', async () => {
  const { rt, phone, settings, chat, say, turn } = openLongChat('ask')
  const agreedTo: boolean[] = []
  phone.events.on('vemo-android-summary-choice', (question) => {
    question.handled = true
    agreedTo.push(question.isAgreedTo)
    question.choose('organize')
  })
  await turn()
  settings.profiles[0]!.provider.contextWindow = 4500
  say(17)
  await turn()
  expect(chat.androidContextSummary?.count).toBe(78)

  rt.messages.update(
    ({ id }) => id === 'm60',
    () => ({ content: '改过的话' }),
  )
  await turn()
  expect(agreedTo).toEqual([false, true, false])
})

test('what the model has no room for is told once, not anew while the chat is just as long as it reads', async () => {
  const { rt, settings, db, say, turn, notices } = openLongChat('off')
  say(3)
  const sentWith = async (contextWindow: number) => {
    settings.profiles[0]!.provider.contextWindow = contextWindow
    const { history } = await turn()
    return [history.length < db.messages.length, notices.length]
  }
  expect(await sentWith(5800)).toEqual([true, 1])
  expect(await sentWith(6200)).toEqual([false, 1])
  expect(await sentWith(5800)).toEqual([true, 1])

  settings.androidSummaryMode = 'silent'
  service.script({ error: { status: 402, message: '' } })
  await turn()
  const told = rt.conversations.getAndroidContextNotice('c')
  expect(told).toMatch(/余额.*较早的消息没有发给 TA/)
  await turn()
  expect(rt.conversations.getAndroidContextNotice('c')).toBe(told)

  expect(await sentWith(60_000)).toEqual([false, 3])
  expect(rt.conversations.getAndroidContextNotice('c')).toBe('')
})

test('the practice service sums up by itself', async () => {
  const { prompt } = await openLongChat().turn()
  expect(prompt).toMatch(/用户说过：.*m42话/)
})

test('an edited message is answered before it is stored', async () => {
  const { db, turn } = openLongChat()
  const edited = { ...db.messages[48]!, content: '换一句话' }
  service.script({ text: '小满怕黑。' })
  const { history } = await turn(undefined, [...db.messages.slice(0, 48), edited])
  expect(history.at(-1)).toBe(edited)
})

test('what the model cannot take at once is summed up in parts; what the page may not reach, the phone does', async () => {
  const { phone, turn } = openLongChat()
  const paths: string[] = []
  phone.answers.http = (url, init) => {
    paths.push(init?.signal ? 'page' : 'phone')
    return init?.signal ? Promise.reject(new TypeError('Failed to fetch')) : fetch(url, init)
  }
  const tooLong = { error: { status: 400, message: "This model's maximum context length is 1000 tokens" } }
  service.script(tooLong, { text: '前半' }, { text: '后半' }, ...Array(3).fill({ text: '' }))
  expect((await turn(new AbortController().signal)).prompt).toBe(`${NOTE}【第1段】前半\n【第2段】后半`)
  expect(materials()[3]).toBe('以下是已经分好的段落，请合并成一段连续摘要：\n【第1段】前半\n【第2段】后半')
  expect(paths.slice(0, 2)).toEqual(['page', 'phone'])
})

test('a new chat goes on from the old one, whatever is on the screen meanwhile', async () => {
  const { rt, db, chat, settings } = openLongChat()
  chat.androidContextCarry = '去年认识。'
  service.script(
    () => {
      settings.activeProfileId = 'su'
      return { text: '去年认识，小满怕黑。' }
    },
    { text: '去年认识，小满怕黑，养猫。' },
  )
  const next = await rt.summaries.continueAndroidConversation('c')
  expect(next).toMatchObject({
    characterId: 'lin',
    title: '雨天 · 续聊',
    androidContextCarry: '去年认识，小满怕黑，养猫。',
  })
  expect(db.conversations[1]).toEqual(next)
  expect(materials()[0]).toMatch(/^旧摘要：去年认识。\n聊天：/)
  expect(db.messages).toHaveLength(50)
  await expect(rt.summaries.continueAndroidConversation('c')).rejects.toThrow('请先回到对应角色的对话')
})
