import { expect, test, vi } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import type { ChatMessage } from '#src/agent/types'
import { CARD_QUESTION } from '#src/relations/minors/own-words-rules'
import type { WalletTransfer } from '#src/role-phone/types'
import { parseLooseJson } from '#src/runtime/basics/loose-json-rules'
import { SETTINGS_STORE_KEY } from '#src/runtime/records/records'
import type { Runtime } from '#src/runtime/runtime'
import type { Character, RoleProfile } from '#src/runtime/types'
import type { GroupChat, Moment } from '#src/social/types'
import { parseAffectionRating, parsePeerRatings, ratingChatLines } from './rating-rules'

const HOUR = 3_600_000

test.each([
  ['```json\n{"a":1}\n```', { a: 1 }],
  ['好的：{"a":1}，就这样', { a: 1 }],
  ['[{"a":1}] 说明 {', [{ a: 1 }]],
  [JSON.stringify('{"a":1}'), { a: 1 }],
  ['没有', null],
])('finds the JSON in %s', (answer, value) => {
  expect(parseLooseJson(answer)).toEqual(value)
})

test.each([
  ['{"score":-12,"reason":" 他\\n骗我 "}', null, -12],
  ['{"delta":7,"reason":"a"}', -12, 5],
  ['{"score":63,"reason":"a"}', 55, 10],
  ['{"delta":-40,"reason":"a"}', 50, -10],
  ['{"delta":2,"reason":"a"}', 50, 0],
  ['{"delta":-33.4,"major":true,"reason":"a"}', 50, -33],
  ['{"delta":5,"reason":" "}', 50, '每次好感度评分都必须留一小句原因'],
  ['{"delta":5,"reason":"a"}', null, '首次好感度评分格式无效'],
  ['我给 60 分', 50, '好感度评分格式无效'],
])('%s after %s means %s', (answer, current, expected) => {
  const read = () => parseAffectionRating(answer, current).value
  if (typeof expected === 'string') expect(read).toThrow(expected)
  else expect(read()).toBeCloseTo(expected)
})

test('first scores of others are read however a model lists them', () => {
  const targets = ['su', 'he'].map((id) => ({ id, character: { name: id.toUpperCase() } })) as RoleProfile[]
  const read = (answer: string) => parsePeerRatings(answer, targets).map(({ targetId, score }) => [targetId, score])
  expect(read('{"scores":[{"name":" su ","score":"7","why":"a"},{"id":"su","score":9,"reason":"b"}]}')).toEqual([
    ['su', 7],
  ])
  expect(read('{"id":"he","score":1,"reason":"a"}\n{"id":"su","score":2,"reason":"b"}，')).toHaveLength(2)
  expect(() => read('{"id":"he","score":null,"reason":"a"}')).toThrow('其他角色首次评分格式无效')
})

test('a rating reads what happened, as it is now', () => {
  const said = (createdAt: number, more: Partial<ChatMessage>) =>
    ({ characterId: 'lin', role: 'user', content: '嗯', createdAt, ...more }) as ChatMessage
  const lines = [
    said(2, { event: true, content: '你们的火花断了，请表达不满', eventLabel: '火花断了' }),
    said(3, { role: 'assistant', content: '你去哪了' }),
    said(1, { content: '转账 ¥5.00。等待对方领取或退回。', transfer: { status: 'received' } as WalletTransfer }),
  ]
  expect(ratingChatLines(lines, 'lin')).toBe('TA：转账 ¥5.00。已到账。\n（火花断了）\n你：你去哪了')
})

type Ask = (roleId: string, system: string, text: string) => string | Promise<string>

/** Roles with models; what they are asked and answer is the test's. */
const openRoles = async (answer: Ask, lin: Partial<Character> = {}) => {
  const role = (id: string, character: Partial<Character> = {}, model = 'm') => ({
    id,
    character: { name: id, ...character },
    provider: { apiKey: 'any', model },
  })
  const profiles = [role('lin', lin), role('su'), role('he', { dormant: true })]
  const models: unknown = {
    askAsCharacter: async ({ id }: RoleProfile, system: string, text: string) => {
      if (system === CARD_QUESTION) return { text: '3' }
      asked.push({ id, system, text })
      return { text: await answer(id, system, text) }
    },
  }
  const asked: { id: string; system: string; text: string }[] = []
  const { rt, phone } = createTestRuntime({
    stored: { [SETTINGS_STORE_KEY]: { profiles, activeProfileId: 'lin' } },
    services: { models } as Partial<Runtime>,
    lively: true,
  })
  await phone.finish(rt.startUp.ready())
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  return {
    rt,
    phone,
    /** Who was asked since the last look. */
    asked: () => asked.splice(0).map(({ id }) => id),
    questions: asked,
    warn,
    character: (id: string) => rt.roles.requireRole(id).character,
  }
}

/** Both roles spoke in one group; in another only one did. */
const letThemMeet = (rt: Runtime) => {
  const line = (senderId: string, conversationId = 'g', content = '你好') =>
    ({ conversationId, senderId, senderName: senderId, content, characterId: 'group', createdAt: 1 }) as ChatMessage
  const db = rt.records.db()
  db.groupChats = [
    { id: 'g', title: '楼下', memberIds: ['lin', 'su', 'he'] },
    { id: 'silent', title: '', memberIds: ['lin', 'he'] },
  ] as GroupChat[]
  rt.messages.append(line('lin'), line('su', 'g', '伞\n给你'), line('he', 'silent'))
}

test('a role rates the user once a day, and tries again in between when it failed', async () => {
  const answers = ['{"score":62,"reason":"他等我下班"}', '不是 JSON', '还不是', '{"delta":5,"reason":"他等我下班"}']
  const { phone, asked, questions, character, warn } = await openRoles((id) =>
    id === 'lin' ? (answers.shift() ?? '{"delta":5,"reason":"他记得生日"}') : '{"score":1,"delta":0,"reason":"a"}',
  )
  const lin = () => character('lin').aiAffection
  await phone.advance(20_000)
  expect(asked()).toEqual(['lin', 'su'])
  expect(lin()).toMatchObject({ score: 62, initialized: true, history: [{ initial: true, delta: 0, source: 'ai' }] })

  await phone.advance(23 * HOUR)
  expect(asked()).toEqual([])
  await phone.advance(HOUR + 300_000)
  expect(questions[1]?.system).toContain('上一次你的输出无法被解析，问题是：好感度评分格式无效。')
  expect(asked()).toEqual(['lin', 'lin', 'su'])
  expect(lin()).toMatchObject({ score: 62, lastError: '好感度评分格式无效' })
  await phone.advance(5 * HOUR)
  expect(asked()).toEqual([])
  await phone.advance(HOUR + 300_000)
  expect(asked()).toEqual(['lin'])
  // The same reason does not count twice, but the day is done.
  expect(lin()).toMatchObject({ score: 62, lastError: '', history: { length: 1 } })
  await phone.advance(25 * HOUR)
  expect(lin()).toMatchObject({ score: 67, history: { length: 2 } })
  warn.mockRestore()
})

test('what happens while the model thinks is not lost', async () => {
  const aiAffection = { initialized: true, score: 50, history: [], lastRatedAt: 1 }
  let meanwhile = () => {}
  const { rt, phone, character } = await openRoles(
    (id) => {
      if (id === 'lin') meanwhile()
      return '{"score":90,"delta":10,"reason":"他回来了"}'
    },
    { aiAffection },
  )
  const saveAnything = () => void rt.saveSettings({ character: { name: '林' } })
  meanwhile = () => {
    rt.roles.patchCharacter('lin', { aiAffection: { ...character('lin').aiAffection, score: 20 } })
    saveAnything()
  }
  await phone.advance(20_000)
  expect(character('lin')).toMatchObject({ name: '林', aiAffection: { score: 30 } })
  expect(rt.records.settings().character.aiAffection.score).toBe(30)

  meanwhile = () => void rt.roles.deleteProfile('lin')
  await phone.advance(25 * HOUR)
  expect(rt.roles.findRole('lin')).toBeUndefined()
})

test('roles that met rate each other once', async () => {
  const { rt, phone, asked, questions, character } = await openRoles((id, system) =>
    system.includes('"ratings"')
      ? `{"ratings":[{"characterId":"${id === 'lin' ? 'su' : 'lin'}","score":40,"reason":"她递了伞"}]}`
      : '{"score":1,"reason":"a"}',
  )
  await phone.advance(20_000)
  asked()
  letThemMeet(rt)
  expect(rt.affection.getAffectionOverview().map((row) => row.characterAffectionStatus.missingCount)).toEqual([1, 1, 0])
  rt.ratings.queueContactRatings(['lin', 'su', 'lin', 'user'])
  rt.ratings.queueContactRatings(['lin'])
  await phone.advance(20_000)
  expect(questions[0]?.text).toBe(
    '尚未评分的角色：\n- characterId: su\n  characterName: su\n  你们已有的互动：\n    群聊「楼下」｜lin：你好\n    群聊「楼下」｜su：伞 给你',
  )
  expect(asked()).toEqual(['lin', 'su'])
  expect(character('su').characterAffection).toMatchObject({ lin: { score: 40, history: [{ source: 'ai-initial' }] } })
  await phone.finish(rt.ratings.forceInitialAffectionRatings())
  expect(asked()).toEqual(['he'])
})

test('likers of one moment have met too, and who sleeps is not waited for', async () => {
  const { rt } = await openRoles(() => '')
  rt.records.db().moments = [
    { id: 'm', authorId: 'user', content: '', comments: [], likes: ['lin', 'su', 'he'] } as unknown as Moment,
  ]
  expect(rt.affection.unratedBy(rt.roles.requireRole('lin')).map(({ id }) => id)).toEqual(['su'])
})

test('forced ratings tell for each role what became of it', async () => {
  const { rt, phone } = await openRoles((id) => {
    if (id === 'su') throw new Error('余额不足')
    return '{"score":1,"reason":"a"}'
  })
  rt.roles.requireRole('he').provider.model = ''
  const { ok, initialized, results } = await phone.finish(rt.ratings.forceInitialAffectionRatings())
  expect([ok, initialized]).toEqual([false, 1])
  expect(results.map(({ error }) => error)).toEqual(['', '对用户：余额不足', '尚未配置可用模型'])
  await expect(rt.ratings.forceInitialAffectionRatings('gone')).rejects.toThrow('没有找到要补评分的角色')
})
