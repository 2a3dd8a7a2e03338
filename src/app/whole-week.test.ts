import { expect, test, vi } from 'vitest'
import { startWithRoles } from '#dev/phone/apps/test-roles'
import { createRolePlay } from '#dev/services/model/play/role-play'
import { createMorvikAgent } from './morvik-agent'

const MINUTE = 60_000
const START = new Date(2026, 2, 1, 8).getTime()
const SAID = ['早安', '今天加班，好累', '我吃了面，你呢？', '周末去河边走走吗', '晚安，想你']

const EVERYTHING = {
  proactive: { messageMinHours: 2, messageMaxHours: 6, momentsMode: 'often' },
  checkIn: { enabled: true, idleMinutes: 120 },
  jealousy: { enabled: true, minutes: 60 },
  possessSleep: { scheduleEnabled: true, start: '23:00', end: '07:00', napUntil: 0 },
  aiPhoneEnabled: true,
  aiFriendAutoChatEnabled: true,
  crossCharacterChatVisible: true,
  desireEnabled: true,
  desireAdultConfirmed: true,
  emotionCardEnabled: true,
  starMapEnabled: true,
  worldSystem: {
    enabled: true,
    generationTime: '20:30',
    startedAt: START,
    chatSparkEnabled: true,
    chatSparkStartedAt: START,
    modelReflectionEnabled: true,
  },
}

test('a week with everything switched on is calm, its nights are silent, and a deleted role leaves no ghost', async () => {
  const complaints = [vi.spyOn(console, 'error'), vi.spyOn(console, 'warn')]
  const app = await startWithRoles({
    platform: 'android',
    lively: true,
    now: START,
    others: { 周也: { prompt: '我是周也，话不多' } },
    settings: EVERYTHING,
  })
  const { rt, phone, model, chat } = app
  model.usual = createRolePlay()
  const agent = createMorvikAgent(rt)
  await phone.finish(agent.createGroupChat({ title: '茶话会', memberIds: ['lin', 'su', '周也'] }))
  await phone.finish(agent.createBabyProfile({ name: '糯糯', coParentCharacterId: 'lin', origin: 'adoption' }))
  await phone.finish(agent.citySetSocialEnabled!(true))

  for (let visit = 0; visit < 21; visit += 1) {
    phone.show()
    await phone.finish(agent.maybeAutoMoment())
    await phone.finish(agent.refreshCityMap!())
    await phone.finish(agent.getBabyOverview())
    for (const role of ['lin', 'su', '周也']) {
      await chat(role, SAID[(visit + role.length) % SAID.length])
      await phone.advance(5 * MINUTE)
    }
    phone.hide()
    // In the morning, at noon and in the evening.
    await phone.advance([5, 8, 11][visit % 3]! * 60 * MINUTE - 15 * MINUTE)
  }

  for (const spy of complaints) expect(spy.mock.calls).toEqual([])
  const { worldSystem, messages, moments } = rt.records.db()
  const days = worldSystem.timelines.map(({ characterId, localDate }) => `${characterId} ${localDate}`)
  expect([days.length, new Set(days).size]).toEqual([21, 21])
  expect(new Set(messages.map(({ id }) => id)).size).toBe(messages.length)
  expect(moments.length).toBeGreaterThan(0)
  const atNight = messages.filter(({ createdAt }) => [23, 0, 1, 2, 3, 4, 5, 6].includes(new Date(createdAt).getHours()))
  expect(atNight).toEqual([])
  // A person pays for these.
  expect(model.asked.length / 7).toBeLessThan(90)

  await phone.finish(rt.roles.deleteProfile('lin'))
  const records = Object.entries({ ...rt.records.settings(), ...rt.records.db() })
  const naming = records.filter(([, value]) => JSON.stringify(value)?.includes('"lin"')).map(([name]) => name)
  // What it wrote among others, the child, and where in town it was met.
  expect(naming.sort()).toEqual(['babySystem', 'iosCity', 'moments'])
})
