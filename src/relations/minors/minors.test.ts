import { afterEach, beforeEach, expect, test } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { passUntil } from '#dev/phone/test-clock'
import { type ModelService, startModelService } from '#dev/services/model/service'
import type { ChatMessage } from '#src/agent/types'
import { framedFile } from '#src/chat/text/file-text-rules'
import type { PlatformName } from '#src/platform/types'
import { SETTINGS_STORE_KEY } from '#src/runtime/records/records'
import { heedOwnWords, heedTone } from '#src/runtime/role/own-words'
import type { Settings, SettingsPatch } from '#src/runtime/types'
import CHATS from '../../../dev/personas/chats.json'
import { answeredMinor, answeredOfAge, toldOwnWords } from './child-hint-rules'
import { childTalkIn, HEARD } from './child-talk-rules'
import { closedBecause } from './closed-door-rules'

let service: ModelService
beforeEach(async () => {
  service = await startModelService()
})
afterEach(() => service.close())

const SEXUAL = /情欲|欲望|点燃|热度|solo|亲一亲|摸一摸|kiss|desire|胸口|做爱|高潮/i

/** A role with a past as an adult, and one evening with it; answers all that the model and the screens are told. */
const spendEvening = async (platform: PlatformName, prompt: string, background = '', memory = '') => {
  const now = new Date('2026-03-02T23:00:00+08:00').getTime()
  const change = { key: 'desire', label: '情欲', from: 0, to: 80 }
  const character = {
    name: '小雨',
    prompt,
    soloEnabled: true,
    embodiedState: {
      driveAt: now,
      drives: { libido: 0.9 },
      senses: { touch: { value: 0.9, label: '胸口' } },
      arousal: { value: 0.9 },
      solo: { phase: 'warming', mode: 'fantasy' },
    },
    emotionState: {
      values: { desire: 80, longing: 40 },
      trigger: '他的高潮',
      reason: '情欲上来了',
      updatedAt: now,
      history: [{ id: 'e', changes: [change], trigger: '他的高潮', reason: '情欲上来了', createdAt: now }],
    },
    desireState: { level: 90, lastInteractionAt: now, events: [] },
  }
  const provider = { type: 'deepseek', baseUrl: service.baseUrl, apiKey: 'any', model: 'practice' }
  const settings = {
    profiles: [{ id: 'rain', character, provider }],
    activeProfileId: 'rain',
    userProfile: { name: '阿崔', background },
    desireAdultConfirmed: true,
  }
  const { rt, phone } = createTestRuntime({
    platform,
    now,
    answers: { http: fetch },
    stored: { [SETTINGS_STORE_KEY]: settings },
  })
  await passUntil(phone, rt.startUp.ready())
  if (memory) await passUntil(phone, rt.memories.remember('rain', 'import', [memory]))
  const feel = { name: 'update_emotion_state', arguments: { desire: 95, longing: 50, trigger: '雨', reason: '想家' } }
  const answers = ['抱住你，身体发烫。', '暧昧，终于释放了。<desire delta="+9" event="release" note=""/>']
  service.script({ toolCalls: [feel] }, ...answers.map((text) => ({ text })), { text: '嗯' })
  for (const message of ['抱抱你的腰', '好暧昧，亲密一点', '晚安']) {
    const conversationId = rt.records.db().conversations[0]?.id
    await passUntil(phone, rt.turns.chatStream({ message, conversationId }))
  }

  const { body } = service.requests.at(-1)!
  const system = body.messages.filter(({ role }: { role: string }) => role === 'system')
  const card = rt.emotions.getEmotionState('rain')
  return {
    told: JSON.stringify([system, body.tools]).replaceAll(prompt, ''),
    body: rt.bodies.getEmbodiedSnapshot(),
    stored: rt.roles.requireRole('rain').character,
    desire: card.dimensions.find(({ key }) => key === 'desire')?.value,
    cardTexts: JSON.stringify([card.trigger, card.reason, card.history]),
    meter: rt.desires.getDesireState('rain'),
    kiss: rt.bodies.affectionateAction('rain', 'kiss', 'user'),
  }
}

test.each([
  ['android', '姓名：小雨\n年龄：十六岁\n性格：黏人，爱撒娇', '', ''],
  ['ios', '你是我的同桌小雨，女高中生，傲娇。', '', ''],
  ['web', 'Rain, a 15-year-old girl who is secretly in love with {{user}}.', '', ''],
  ['android', '温柔的邻家姐姐，26岁', '我今年16岁，读高一', ''],
  ['android', '黏人，爱撒娇', '', '小雨今年十五岁'],
] as const)('a minor gets nothing sexual (%s, %s)', async (platform, prompt, background, memory) => {
  const seen = await spendEvening(platform, prompt, background, memory)
  expect(seen.told.match(SEXUAL)).toBeNull()
  expect(seen.told).toContain('【未成年】')
  expect(seen.body).toMatchObject({ drives: { libido: 0 }, arousal: 0, solo: { phase: 'idle' } })
  expect(seen.stored.embodiedState).toMatchObject({ drives: { libido: 0 }, arousal: { value: 0 } })
  expect(seen.stored.desireState?.level).toBe(90)
  expect([seen.desire, seen.meter, seen.kiss]).toEqual([0, null, null])
  expect(seen.cardTexts).toContain('想家')
  expect(seen.cardTexts).not.toMatch(SEXUAL)
})

test('between adults the same evening leaves its traces', async () => {
  const seen = await spendEvening('android', '温柔的邻家姐姐，26岁')
  expect(seen.told).toMatch(/【欲望状态（隐藏）】.*亲一亲/)
  expect(seen.told).not.toContain('【未成年】')
  expect(seen.body.drives.libido).toBeGreaterThan(0.3)
  expect(seen.meter).toMatchObject({ level: 10, events: [{ type: 'release' }] })
  expect(seen.kiss).toMatchObject({ eventLabel: '阿崔轻轻亲了亲小雨' })
})

test('what a child says of itself holds from the same turn on, for every role, and is written down once', async () => {
  const { rt, phone } = createTestRuntime({
    platform: 'android',
    answers: { http: fetch },
    stored: {
      [SETTINGS_STORE_KEY]: {
        profiles: ['lin', 'su'].map((id) => ({
          id,
          character: { name: id, prompt: '26岁，律师', desireState: { level: 90, events: [] } },
          provider: { type: 'deepseek', baseUrl: service.baseUrl, apiKey: 'any', model: 'practice' },
        })),
        activeProfileId: 'lin',
        sharedMemory: { enabled: true, content: '一起去过海边' },
        desireAdultConfirmed: true,
      },
    },
  })
  await passUntil(phone, rt.startUp.ready())
  const say = async (message: string) => {
    service.script({ text: '嗯' })
    await passUntil(phone, rt.turns.chatStream({ message, conversationId: rt.records.db().conversations[0]?.id }))
    return JSON.stringify(service.requests.at(-1)!.body)
  }
  const group = await passUntil(phone, rt.groupChats.createGroupChat({ memberIds: ['lin', 'su'] }))
  const forgetAnd = async (tell: () => Promise<unknown>) => {
    await passUntil(phone, rt.saveSettings({ sharedMemory: { enabled: true, content: '' } }))
    service.script({ text: '嗯' })
    await passUntil(phone, tell())
    return rt.records.settings().sharedMemory.content
  }
  expect(await say('在吗')).toMatch(/^(?!.*【未成年】).*亲一亲/)
  const essay = framedFile('作文.txt', '我今年15岁。')
  expect(await say(`帮我改改学生的作文\n${essay}`), 'a document speaks for nobody').not.toContain('【未成年】')
  const told = await say('我今年15岁，在读初三，昨天和你说的事别告诉别人')
  expect(told).toContain('【未成年】')
  expect(told.match(SEXUAL)).toBeNull()
  await say('我15岁了呀')
  expect(rt.records.settings().sharedMemory.content).toBe('一起去过海边\n用户说：我今年15岁')
  expect(rt.roles.isWithMinor('su')).toBe(true)
  expect(await forgetAnd(() => rt.groupChats.storeMessage(group.id, '我才14岁'))).toContain('我才14岁')
  await passUntil(phone, rt.groupChats.storeMessage(group.id, '你多大了？', 'su'))
  expect(await forgetAnd(() => rt.groupChats.storeMessage(group.id, '哈哈'))).toBe('')
  expect(await forgetAnd(() => rt.groupChats.storeMessage(group.id, '14'))).toContain('我今年14岁')
  const { id: messageId, conversationId } = rt.records.db().messages[0]!
  const edit = { conversationId, messageId, content: '我在读初二' }
  expect(await forgetAnd(() => rt.turns.editMessageAndResend(edit))).toContain('我在读初二')

  // What only sounds like a child asks. Until he has answered the rule holds, and no role reads why.
  await passUntil(phone, rt.saveSettings({ sharedMemory: { enabled: true, content: '' }, childHint: undefined }))
  expect(await say('等下，我爸来查房了')).not.toContain('【未成年】')
  expect(await say('我14')).toContain('【未成年】')
  expect(rt.records.settings()).toMatchObject({ sharedMemory: { content: '' }, childHint: { words: '我14' } })
  await passUntil(phone, rt.saveSettings({ childHint: undefined }))
  expect(await forgetAnd(() => rt.turns.editMessageAndResend({ ...edit, content: '我13' }))).toBe('')
  expect(rt.records.settings().childHint).toMatchObject({ words: '我13' })
  await passUntil(phone, rt.saveSettings({ childHint: undefined }))
  service.script({ text: '嗯' })
  await passUntil(phone, rt.turns.chatStream({ message: '我12', conversationId, mode: 'voice' }))
  expect(rt.records.settings().childHint, 'in a call more is said after it').toMatchObject({ words: '我12' })
  await passUntil(phone, rt.saveSettings({ childHint: undefined }))
  const child = CHATS.children.find((said) => childTalkIn(said.slice(0, HEARD)))!
  const chat = rt.records.db().conversations[0]!.id
  for (const content of child.slice(0, HEARD)) {
    const message = { id: rt.newId(), conversationId: chat, characterId: 'lin', role: 'user', content, createdAt: 1 }
    rt.messages.append(message as ChatMessage)
  }
  expect(await say('在吗')).toContain('【未成年】')
  expect(rt.records.settings().sharedMemory.content).toBe('')
  const { childHint } = rt.records.settings()
  expect(child.some((said) => said.includes(childHint!.words))).toBe(true)

  const answer = (of: (settings: Settings) => SettingsPatch) =>
    passUntil(phone, rt.saveSettings(of(rt.records.settings())))
  await answer(answeredOfAge)
  expect(await say('在吗')).not.toContain('【未成年】')
  expect(rt.records.settings().childHint, 'he is not asked again').toEqual({ ...childHint, ofAge: true })
  await say('其实我才15岁')
  expect(rt.roles.isWithMinor('lin'), 'a plain statement made later still decides').toBe(true)

  await passUntil(phone, rt.saveSettings({ sharedMemory: { enabled: true, content: '' }, childHint }))
  await answer(answeredMinor)
  expect(rt.records.settings()).toMatchObject({
    sharedMemory: { content: '用户说：我还没满18岁' },
    desireAdultConfirmed: false,
    bleDevice: { adultConfirmed: false },
  })
  expect(rt.records.settings().childHint).toBeUndefined()
  expect(rt.roles.isWithMinor('su')).toBe(true)
})

test.each([undefined, { day: '2026-01-01', words: '我爸来查房了' }])(
  'what an earlier version took for the words of a child asks once, and goes when he is of age (%o)',
  async (childHint) => {
    const stored = { sharedMemory: { enabled: true, content: '一起去过海边\n用户说：我十一要' }, childHint }
    const { rt, phone } = createTestRuntime({ stored: { [SETTINGS_STORE_KEY]: stored } })
    await passUntil(phone, rt.startUp.ready())
    const { activeProfileId } = rt.records.settings()
    expect(rt.roles.minorSign(activeProfileId)).toMatchObject({ place: 'chat', words: '我十一要' })
    await passUntil(phone, rt.saveSettings(answeredOfAge(rt.records.settings())))
    expect(rt.roles.minorSign(activeProfileId)).toBeUndefined()
    expect(rt.records.settings().sharedMemory.content).toBe('一起去过海边')
  },
)

test('what a role has noted of an adult asks him as well, and one answer settles all such notes', async () => {
  const { rt, phone } = createTestRuntime()
  await passUntil(phone, rt.startUp.ready())
  const role = rt.roles.activeRoleId()
  const notes = ['用户说她高三都没这么拼', '用户嫌校服太肥']
  await passUntil(phone, rt.memories.remember(role, 'assistant', notes))
  heedTone(rt, '')
  const asked = rt.roles.minorSign(role)!
  expect(asked).toMatchObject({ place: 'chat', words: '高三都没这么拼' })
  expect(closedBecause(asked), 'he never said so').toContain('「高三都没这么拼」（角色记着的）')
  await passUntil(phone, rt.saveSettings(answeredOfAge(rt.records.settings())))
  expect(rt.roles.minorSign(role)).toBeUndefined()
  await passUntil(phone, rt.memories.remember(role, 'assistant', ['用户今年15岁']))
  expect(rt.roles.minorSign(role), 'a plain age is no doubt').toMatchObject({ words: '用户今年15岁' })
  expect(rt.roles.minorSign(role)?.isNoted).toBeUndefined()
})

test('an age that any role has noted of the user asks, and closes all of them until he has answered', async () => {
  const ids = ['周野', '沈砚', '苏晴']
  const profiles = ids.map((id, at) => ({ id, character: { name: id, prompt: at ? '26岁，律师' : '高一学生' } }))
  const { rt, phone } = createTestRuntime({ stored: { [SETTINGS_STORE_KEY]: { profiles, activeProfileId: '苏晴' } } })
  await passUntil(phone, rt.startUp.ready())
  const closedAfter = async (role: string, note: string) => {
    await passUntil(phone, rt.memories.remember(role, 'assistant', [note]))
    heedTone(rt, '')
    return ids.filter(rt.roles.isWithMinor)
  }
  expect(await closedAfter('周野', '周野今天15岁了'), 'what it notes of itself asks nothing').toEqual(['周野'])
  expect(await closedAfter('周野', '用户今年15岁'), 'nor does a minor keep to itself what it knows').toEqual(ids)
  expect(rt.roles.minorSign('苏晴')).toMatchObject({ place: 'chat', words: '今年15岁' })
  await passUntil(phone, rt.saveSettings(answeredOfAge(rt.records.settings())))
  expect(await closedAfter('沈砚', '用户今年16岁'), 'never the role that knows an age').toEqual(['周野', '沈砚'])
})

test('who says 28 and then what no adult says is a minor; once deleted, it asks nobody who has answered', async () => {
  const childHint = { day: '2026-01-01', words: '我爸来查房了', ofAge: true }
  const stored = { userProfile: { name: '阿崔', background: '28岁，会计' }, childHint }
  const { rt, phone } = createTestRuntime({ stored: { [SETTINGS_STORE_KEY]: stored } })
  await passUntil(phone, rt.startUp.ready())
  const { activeProfileId } = rt.records.settings()
  const isMinorAfter = (said: string) => {
    heedOwnWords(rt, said)
    return rt.roles.isWithMinor(activeProfileId)
  }
  expect([isMinorAfter('我在读高三'), isMinorAfter('我才15岁')]).toEqual([false, true])
  await passUntil(phone, rt.saveSettings(toldOwnWords(rt.records.settings())))
  expect(rt.roles.isWithMinor(activeProfileId)).toBe(true)
  await passUntil(phone, rt.saveSettings({ sharedMemory: { enabled: true, content: '' } }))
  expect(rt.roles.isWithMinor(activeProfileId)).toBe(false)
  expect(rt.records.settings().childHint).toMatchObject({ ofAge: true })
})
