import { expect, test } from 'vitest'
import { liveForMonths } from '#dev/phone/apps/test-months'
import { startWithRoles } from '#dev/phone/apps/test-roles'
import type { ChatRequest } from '#dev/services/model/openai'
import { createRuntime } from '#src/app/create-runtime'
import type { PlatformName } from '#src/platform/types'
import { DAY_MS } from '#src/runtime/basics/date-rules'
import { estimateContextTokens } from '../history/token-rules'

const LIMIT = 16_000
const llamaWords = (tokens: number) =>
  `request (${tokens} tokens) exceeds the available context size (${LIMIT} tokens), try increasing it`
const WORDS = { 'names its limit': llamaWords, 'names no number': () => 'Input exceeds the context length' }

/** A long chat, a full memory, and a model of which nobody knows that it reads 16,000 tokens. */
const openLongChat = async (
  platform: PlatformName = 'android',
  words: (tokens: number) => string = llamaWords,
  limit = LIMIT,
) => {
  const { rt, phone, model, chat } = await startWithRoles({ platform })
  rt.roles.requireRole('lin').provider.model = 'local'
  liveForMonths(rt, 500)

  let refusals = 0
  let read = 0
  const { http } = phone.answers
  phone.answers.http = async (url, init) => {
    const { messages, tools }: ChatRequest = JSON.parse(String(init?.body))
    const tokens = estimateContextTokens(JSON.stringify([messages, tools]))
    if (tokens <= limit) {
      read = messages.length
      return http(url, init)
    }
    refusals += 1
    return Response.json({ error: { message: words(tokens) } }, { status: 400 })
  }
  /** How many requests the service refused meanwhile. */
  const refusedIn = async (work: () => Promise<unknown>) => {
    refusals = 0
    await work()
    return refusals
  }
  const say = (text: string) => refusedIn(() => chat('lin', text))
  const readUpTo = (tokens: number) => (limit = tokens)
  return { rt, phone, model, refusedIn, say, readUpTo, messagesRead: () => read }
}

test.each(
  (['android', 'ios', 'web'] as const).flatMap((platform) =>
    Object.entries(WORDS).map(([how, words]) => [platform, how, words] as const),
  ),
)('on %s a service that %s finds the first message too long, and no further one', async (platform, how, words) => {
  const { rt, phone, model, say, refusedIn } = await openLongChat(platform, words)
  expect(await say('今天有点累')).toBe(how === 'names its limit' ? 1 : 2)
  expect([await say('嗯，刚到家'), await say('你呢')]).toEqual([0, 0])
  expect(model.asked.at(-1)?.system).toContain('第199件事')
  expect(await refusedIn(() => phone.finish(rt.proactive.proactiveReply({ instruction: '你想起了她' })))).toBe(0)
})

test.each([4000, 6000, 8000, 12_000, 24_000])(
  'a service that reads %i tokens and never says so refuses no further message twice, nor one a week later',
  async (limit) => {
    const { phone, say, messagesRead } = await openLongChat('android', WORDS['names no number'], limit)
    expect(await say('今天有点累')).toBeLessThanOrEqual(3)
    const further: number[] = []
    for (const text of ['嗯，刚到家', '你呢', '晚安', '早']) further.push(await say(text))
    expect(Math.max(...further)).toBeLessThanOrEqual(1)
    expect(further.at(-1)).toBe(0)

    const before = messagesRead()
    const later = phone.clock.now() + 8 * DAY_MS
    phone.clock.now = () => later
    expect(await say('好久不见')).toBe(1)
    expect(messagesRead(), 'the role still knows the chat').toBeGreaterThan(before / 2)
  },
)

test('a model that has learnt to read more is soon sent more', async () => {
  const { phone, say, readUpTo, messagesRead } = await openLongChat()
  await say('今天有点累')
  const before = messagesRead()
  readUpTo(1_000_000)
  const later = phone.clock.now() + 8 * DAY_MS
  phone.clock.now = () => later
  for (const text of ['好久不见', '你呢', '晚安']) expect(await say(text)).toBe(0)
  expect(before).toBeLessThan(200)
  expect(messagesRead(), 'the whole chat').toBeGreaterThan(600)
})

test('a role writes first however long its chat and its memory have grown', async () => {
  const { rt, phone, refusedIn } = await openLongChat()
  expect(await refusedIn(() => phone.finish(rt.proactive.proactiveReply({ instruction: '你想起了她' })))).toBe(1)
  expect(rt.records.db().messages.at(-1)?.content).toBe('在想你')
})

test('what a model reads is remembered for a week, and what the user sets anew is tried', async () => {
  const { rt, phone, say } = await openLongChat()
  const { provider } = rt.roles.requireRole('lin')
  await say('今天有点累')
  expect(provider.contextWindow).toBe(0)
  const foundAfter = async (days: number) => {
    const next = phone.restart()
    const now = next.clock.now() + days * DAY_MS
    next.clock.now = () => now
    const { contextWindows, startUp } = createRuntime(next)
    await next.finish(startUp.ready())
    return [provider, { ...provider, model: 'other' }, { ...provider, contextWindow: 64_000 }].map(
      (one) => contextWindows.withFound(one).contextWindow,
    )
  }
  expect(await foundAfter(6)).toEqual([LIMIT, 0, 64_000])
  expect(await foundAfter(8), 'it may have learnt to read more').toEqual([2 * LIMIT, 0, 64_000])
})

test('a long message that the model has taken does not make it forget', async () => {
  const { rt, say } = await openLongChat()
  await say('今天有点累')
  expect(await say('长'.repeat(13_000))).toBe(0)
  expect(rt.contextWindows.withFound(rt.roles.requireRole('lin').provider).contextWindow).toBeGreaterThan(13_000)
})

test('nothing is learnt from a message that is too long by itself, nor from a request that nobody answers', async () => {
  const { rt, phone, say, refusedIn } = await openLongChat('web')
  const provider = () => rt.contextWindows.withFound(rt.roles.requireRole('lin').provider)
  const tooLong = () => expect(say('长'.repeat(30_000))).rejects.toThrow('context size')
  expect(await refusedIn(tooLong)).toBeLessThanOrEqual(3)
  expect(provider().contextWindow).toBe(0)

  const { http } = phone.answers
  let count = 0
  phone.answers.http = (url, init) => (count++ ? Promise.reject(new TypeError('Failed to fetch')) : http(url, init))
  await expect(say('在吗')).rejects.toThrow('没有收到模型服务的回答')
  expect([count, provider().contextWindow]).toEqual([2, 0])

  const stop = new AbortController()
  phone.answers.http = (url, init) => {
    count += 1
    stop.abort()
    return http(url, init)
  }
  const conversationId = rt.records.db().conversations[0]?.id
  const stopped = rt.turns.chatStream({ conversationId, message: '在吗' }, { signal: stop.signal })
  await expect(phone.finish(stopped)).rejects.toThrow('aborted')
  expect(count, 'nothing is asked after 停止').toBe(3)
})
