import { expect, test } from 'vitest'
import { liveForMonths } from '#dev/phone/apps/test-months'
import { startWithRoles } from '#dev/phone/apps/test-roles'
import { type ChatRequest, readQuestion } from '#dev/services/model/openai'
import { estimateContextTokens } from '#src/agent/history/token-rules'
import type { PlatformName } from '#src/platform/types'
import { createMorvikAgent } from './morvik-agent'

const NOON = new Date(2026, 2, 3, 12).getTime()

const EVERYTHING = {
  aiPhoneEnabled: true,
  crossCharacterChatVisible: true,
  desireAdultConfirmed: true,
  messageTimestamps: true,
  usageMonitor: { aiEnabled: true },
  messageAccess: { aiEnabled: true },
  music: { aiEnabled: true },
  voiceMessages: { enabled: true },
  bleDevice: { aiControlEnabled: true },
  periodTracker: { shareWithAi: true },
  worldSystem: { enabled: true, chatSparkEnabled: true, startedAt: 1 },
  serverPush: { enabled: true, baseUrl: 'https://server.test', token: 'account' },
}

const sizeOf = ({ messages, tools }: ChatRequest) => estimateContextTokens(JSON.stringify([messages, tools]))

/** A role that may do everything, 600 messages and 200 memory lines of that length. Its model refuses longer requests. */
const openAfterMonths = async (platform: PlatformName, model: string, window = Infinity, lineLength = 45) => {
  const { rt, phone, model: service, chat } = await startWithRoles({ platform, now: NOON, settings: EVERYTHING })
  const agent = createMorvikAgent(rt)
  rt.roles.requireRole('lin').provider.model = model
  rt.controllers.registerDeviceController({ isConnected: () => true } as never)
  rt.controllers.registerVoiceMessageController({ isReady: () => true } as never)
  await phone.finish(agent.createGroupChat({ title: '茶话会', memberIds: ['lin', 'su'] }))
  await phone.finish(agent.createBabyProfile({ name: '糯糯', coParentCharacterId: 'lin', origin: 'adoption' }))
  if (platform !== 'web') await phone.finish(agent.refreshCityMap!())
  await phone.finish(rt.worldDays.runWorldSchedule({ forceToday: true, notify: false }))

  const conversationId = liveForMonths(rt, lineLength)
  const requests: ChatRequest[] = []
  const { http } = phone.answers
  phone.answers.http = async (url, init) => {
    if (!url.startsWith('https://model.test/')) return http(url, init)
    const request: ChatRequest = JSON.parse(String(init?.body))
    requests.push(request)
    if (sizeOf(request) < window) return http(url, init)
    return Response.json({ error: { message: `maximum context length is ${window} tokens` } }, { status: 400 })
  }
  /** Answers the requests that the words took. */
  const say = async (text: string) => {
    requests.length = 0
    await chat('lin', text)
    return requests.filter(({ messages }) => JSON.stringify(messages.at(-1)).includes(text))
  }
  return { rt, phone, service, agent, conversationId, say }
}

test.each([
  ['android', 'deepseek-chat', 64_000, 500, 0],
  ['android', 'unknown', 32_000, 45, 1],
  ['ios', 'unknown', 32_000, 500, 1],
] as const)(
  'on %s, %s reads all that a turn sends (%i tokens, lines of %i), after %i refusals',
  async (platform, model, window, length, refusals) => {
    const { rt, agent, conversationId, say } = await openAfterMonths(platform, model, window, length)
    expect(await say('今天有点累')).toHaveLength(refusals + 1)
    const requests = await say('嗯，刚到家')
    expect(requests).toHaveLength(1)

    const { system } = readQuestion(requests[0]!)
    const leftOut = agent.memoryEntriesLeftOut()
    expect(system.includes('第199件事')).toBe(true)
    expect(system.includes('第0件事')).toBe(!leftOut.length)
    expect(leftOut.length > 0).toBe(length === 500)
    const notice = rt.conversations.getAndroidContextNotice(conversationId)
    expect(notice.includes('较早的消息没有发给 TA')).toBe(platform === 'android')
  },
)

test('a model of which nobody knows how much it reads is sent everything, whatever a tool has answered', async () => {
  const { rt, service, agent, conversationId, say } = await openAfterMonths('android', 'unknown', 200_000, 200)
  rt.joins.tools.find(({ name }) => name === 'get_local_time')!.run = async () => ({ now: '现'.repeat(200_000) })
  service.usual = ({ message, toolResults }) =>
    message.includes('几点') && !toolResults.length
      ? { toolCalls: [{ name: 'get_local_time', arguments: {} }] }
      : { text: '在' }
  await expect(say('几点了')).rejects.toThrow('maximum context length')
  const [request] = await say('今天有点累')
  expect(request!.messages.length).toBeGreaterThan(600)
  expect(request!.tools!.some(({ function: { name } }) => name === 'shop_browse_products')).toBe(true)
  expect(agent.memoryEntriesLeftOut()).toEqual([])
  expect(rt.conversations.getAndroidContextNotice(conversationId)).toBe('')
})

test.each(['android', 'ios', 'web'] as const)(
  'on %s, plain turns in a row begin with the same text, so that a service reads it only once',
  async (platform) => {
    const { phone, say } = await openAfterMonths(platform, 'claude')
    const beginningOf = async (text: string) => {
      await phone.advance(97_000)
      const [{ messages, tools }] = (await say(text)) as [ChatRequest]
      const content = String(messages[0]?.content)
      const changing = platform === 'android' ? '今天可自行调整的自由安排' : '第199件事'
      return JSON.stringify(tools) + content.slice(0, content.indexOf(changing))
    }
    const first = await beginningOf('想买点水果')
    expect(first.includes('shop_browse_products')).toBe(true)
    for (const text of ['今天有点累', '嗯，刚到家', '我去洗澡了'])
      expect((await beginningOf(text)) === first).toBe(true)

    await phone.advance(10 * 60_000)
    expect((await beginningOf('早')).includes('shop_browse_products')).toBe(platform === 'android')
  },
)
