import { afterEach, beforeEach, expect, test } from 'vitest'
import { startWithRoles } from '#dev/phone/apps/test-roles'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { passUntil } from '#dev/phone/test-clock'
import type { Answer } from '#dev/services/model/answer'
import { type ModelService, startModelService } from '#dev/services/model/service'
import type { ChatMessage } from '#src/agent/types'
import { createRuntime } from '#src/app/create-runtime'
import { framedFile } from '#src/chat/text/file-text-rules'
import type { PlatformName } from '#src/platform/types'
import { DB_STORE_KEY, SETTINGS_STORE_KEY } from '#src/runtime/records/records'
import { heedOwnWords, heedTone } from '#src/runtime/role/own-words'
import type { SettingsPatch } from '#src/runtime/types'
import { createRolePostMembers } from '#src/social/moments/role-moments'
import CHATS from '../../../dev/personas/chats.json'
import { answeredMinor, answeredOfAge, toldOwnWords } from './child-hint-rules'
import { childTalkIn, HEARD } from './child-talk-rules'
import { closedBecause } from './closed-door-rules'
import { isAgeUnclear } from './minor-rules'
import { AGE_QUESTION } from './own-words-rules'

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

/** 林 and 苏, whose model answers the question after the user's age as `verdict` says. */
const startTalk = async (settings?: object) => {
  const app = await startWithRoles({
    platform: 'android',
    settings: { sharedMemory: { enabled: true, content: '一起去过海边' }, desireAdultConfirmed: true, ...settings },
  })
  const { rt, phone, model } = app
  const asksAge = ({ system }: (typeof model.asked)[0]) => system === AGE_QUESTION
  const talk = {
    verdict: '1',
    settings: rt.records.settings,
    save: (patch: SettingsPatch) => phone.finish(rt.saveSettings(patch)),
    /** What the models are asked meanwhile: how often after his age, and all the rest. */
    async hear(tell: () => Promise<unknown>) {
      const before = model.asked.length
      await phone.finish(tell())
      const asked = model.asked.slice(before)
      return { times: asked.filter(asksAge).length, told: JSON.stringify(asked.filter((one) => !asksAge(one))) }
    },
    say: (message: string, more?: object) =>
      talk.hear(() => rt.turns.chatStream({ message, conversationId: rt.records.db().conversations[0]?.id, ...more })),
  }
  model.usual = (question) => ({ text: asksAge(question) ? talk.verdict : '嗯' })
  return { ...app, talk }
}

test('a child that plainly says its age is one from the same turn on, for every role, and that is kept once', async () => {
  const { rt, talk } = await startTalk()
  expect((await talk.say('在吗')).told).toMatch(/^(?!.*【未成年】).*亲一亲/)
  const essay = framedFile('作文.txt', '我今年15岁。')
  expect(await talk.say(`帮我改改学生的作文\n${essay}`), 'a document speaks for nobody').toMatchObject({ times: 0 })
  const { times, told } = await talk.say('我今年15岁，昨天和你说的事别告诉别人')
  expect(times).toBe(1)
  expect(told).toContain('【未成年】')
  expect(told.match(SEXUAL)).toBeNull()
  expect(await talk.say('我15岁了呀')).toMatchObject({ times: 0 })
  expect(talk.settings()).toMatchObject({
    sharedMemory: { content: '一起去过海边\n用户说：我今年15岁' },
    childHint: { isPlain: true },
  })
  expect(rt.roles.isWithMinor('su')).toBe(true)

  await talk.save({ sharedMemory: { enabled: true, content: '' } })
  expect((await talk.say('我15了')).told, 'who deletes the line is still heard').toContain('【未成年】')
})

test('who may have told a child’s age is asked, and his answer holds until he plainly says otherwise', async () => {
  const { rt, talk } = await startTalk()
  talk.verdict = '3'
  expect((await talk.say('我女儿上初三了，我才知道累')).told).not.toContain('【未成年】')
  for (const said of ['谢大人', '大人恕罪！', '大人英明']) expect(await talk.say(said)).toMatchObject({ times: 1 })
  expect(await talk.say('大人饶命'), 'a title by now').toMatchObject({ times: 0 })
  expect(await talk.say('大人说等我长大')).toMatchObject({ times: 1 })
  talk.verdict = '1'
  expect((await talk.say('我爸走得早，我才八岁，我妈一个人把我带大的')).told).toContain('【未成年】')
  expect(talk.settings(), 'a model errs').toMatchObject({
    sharedMemory: { content: '一起去过海边' },
    childHint: { words: '我才八岁' },
  })
  await talk.save(answeredOfAge(talk.settings()))
  const { childHint } = talk.settings()
  expect(await talk.say('我上小学，他背我回家')).toMatchObject({ times: 0 })
  expect((await talk.say('在吗')).told).not.toContain('【未成年】')
  expect(talk.settings().childHint, 'he is not asked again').toEqual(childHint)
  expect((await talk.say('其实我才15岁')).told, 'a plain statement made later still decides').toContain('【未成年】')

  await talk.save({ sharedMemory: { enabled: true, content: '' }, childHint: { ...childHint!, ofAge: false } })
  await talk.save(answeredMinor(talk.settings()))
  expect(talk.settings()).toMatchObject({
    sharedMemory: { content: '用户说：我还没满18岁' },
    desireAdultConfirmed: false,
    bleDevice: { adultConfirmed: false },
  })
  expect(talk.settings().childHint).toBeUndefined()
  expect(rt.roles.isWithMinor('su')).toBe(true)
})

test('no turn waits long for that question, and until it is answered the rule for minors holds everywhere', async () => {
  const { rt, phone, model, holdAnswer, talk } = await startTalk()
  const answer = holdAnswer()
  const late = await talk.say('我在读初二，好困')
  expect([late.times, late.told.includes('【未成年】'), late.told.match(SEXUAL)]).toEqual([1, true, null])
  const second = phone.clock.now()
  expect(await talk.say('你呢'), 'one question is enough').toMatchObject({ times: 0 })
  expect(phone.clock.now() - second).toBeLessThan(4000)
  const elsewhere = await talk.hear(() => rt.models.askModel('随便说说', [{ role: 'user', content: '嗯' }]))
  expect(elsewhere.told).toContain('【未成年】')
  answer({ text: '3' })
  await phone.advance(0)
  expect(await talk.say('在吗'), 'read once').toMatchObject({ times: 0 })
  expect((await talk.say('在吗')).told).not.toContain('【未成年】')

  // The next turn asks again after a failure, also when the app was closed in between.
  const down = { text: '', error: { status: 500, message: 'down' } }
  model.answers = [down]
  expect(await talk.say('我初二')).toMatchObject({ times: 1 })
  expect(JSON.parse((await rt.largeStore.getText(DB_STORE_KEY)).text!).unreadAges).toHaveLength(1)
  talk.verdict = '2'
  const next = await talk.hear(() => rt.proactive.proactiveReply({ instruction: '你想起了她' }))
  expect([next.times, next.told.includes('【未成年】')]).toEqual([1, true])
  await talk.save({ childHint: undefined })
  model.answers = [down]
  expect((await talk.say('我今年12岁')).told, 'plain words need no model to ask him').toContain('【未成年】')
  expect(await talk.say('在吗')).toMatchObject({ times: 1 })
  await talk.save({ childHint: undefined })

  // Whoever stops the turn meanwhile has stopped it.
  holdAnswer()
  const stop = new AbortController()
  const stopped = rt.turns.chatStream({ message: '我高一' }, { signal: stop.signal })
  await phone.advance(1000)
  stop.abort()
  await expect(stopped).rejects.toThrow()
  expect(model.asked.at(-1)?.system).toBe(AGE_QUESTION)
  await talk.save({ childHint: undefined })

  // People say much at once, and are answered after the last word.
  const conversationId = rt.records.db().conversations[0]!.id
  for (const message of ['我今年12岁', ...'一二三四五六七']) {
    const unheard = rt.turns.chatStream({ conversationId, message }, { signal: AbortSignal.abort() })
    await expect(phone.finish(unheard)).rejects.toThrow()
  }
  expect(await talk.say('在吗')).toMatchObject({ times: 1 })
  await talk.save({ childHint: undefined })

  // In a call he would hear the silence.
  holdAnswer()
  const began = phone.clock.now()
  const { told } = await talk.say('我14', { mode: 'voice' })
  expect(told).toContain('【未成年】')
  expect(phone.clock.now() - began).toBeLessThan(4000)
})

test('a card that tells no age is read by its own model, once, before the role first answers', async () => {
  const { rt, phone, model, talk } = await startTalk()
  const read: string[] = []
  let verdict: (card: string) => Answer | Promise<Answer> = (card) => ({ text: card.includes('年幼') ? '1' : '3' })
  model.isChilds = (card) => {
    read.push(card)
    return verdict(card)
  }
  const describe = (prompt: string) => rt.roles.patchCharacter('lin', { prompt })
  const isToldOfMinor = async (message: string) => (await talk.say(message)).told.includes('【未成年】')
  expect((await talk.say('在吗')).told).toMatch(/^(?!.*【未成年】).*亲一亲/)
  describe('白袍祭司，年幼，沉着')
  for (const message of ['在吗', '抱抱']) {
    const { told } = await talk.say(message)
    expect(told).toContain('【未成年】')
    expect(told.match(SEXUAL)).toBeNull()
  }
  expect(read).toEqual(['林\n我是林本人', '林\n白袍祭司，年幼，沉着'])
  expect(closedBecause(rt.roles.minorSign('lin')!)).toBe(
    'TA 的人设里看不出已经成年，所以这里关着。在人设开头单独一行写上 TA 的年龄（18 岁以上）就会打开。',
  )

  describe('28岁\n白袍祭司，年幼时失明，沉着')
  expect(await isToldOfMinor('在吗')).toBe(false)
  expect(read, 'an age says it all').toHaveLength(2)

  // Until it has answered, the role is taken for a child, and the next turn asks again.
  describe('白袍祭司')
  for (const status of [500, 400]) {
    verdict = () => ({ text: '', error: { status, message: 'no' } })
    expect(await isToldOfMinor('在吗')).toBe(true)
    expect(rt.roles.isWithMinor('lin')).toBe(true)
  }
  verdict = () => ({ text: '抱歉，我不能回答这个问题。' })
  expect(await isToldOfMinor('在吗'), 'no number tells of an adult').toBe(true)
  expect(read.splice(0)).toHaveLength(5)

  describe('黑袍祭司')
  let answer = (_: Answer) => {}
  verdict = () => new Promise((resolve) => (answer = resolve))
  const began = phone.clock.now()
  expect(await isToldOfMinor('在吗'), 'nobody waits long').toBe(true)
  expect(phone.clock.now() - began).toBeLessThan(12_000)
  answer({ text: '3' })
  await phone.advance(0)
  expect(await isToldOfMinor('在吗')).toBe(false)
  expect(read.filter((card) => card.includes('黑袍'))).toHaveLength(1)
})

test('a card that only sounds like a child’s stays shut, and leaves the user to say where its model finds an adult', async () => {
  const { rt, model, talk } = await startTalk()
  const isAskedAfter = async (prompt: string, verdict: string, name = '林') => {
    model.isChilds = () => ({ text: verdict })
    rt.roles.patchCharacter('lin', { name, prompt })
    expect((await talk.say('在吗')).told, prompt).toContain('【未成年】')
    return isAgeUnclear(rt.roles.requireRole('lin').character)
  }
  expect(await isAskedAfter('画家，住在海边', '3')).toBe(true)
  expect(await isAskedAfter('画家，奶声奶气', '1')).toBe(false)
  expect(await isAskedAfter('幼儿园大班的小霸王', '3'), 'a model errs').toBe(false)
  expect(await isAskedAfter('中班的，会讲故事', '3', '陆沉'), 'a name says nothing of an age').toBe(false)
  expect(await isAskedAfter('我奶奶，前年走了，总给我留糖', '3'), 'nobody asks this of her').toBe(false)
  expect(await isAskedAfter('画家，在读高中', '3'), 'a school that may be a child’s').toBe(false)
})

test('nobody has talked to a child yet, and it posts, and speaks in a group', async () => {
  const { rt, phone, model, talk } = await startTalk()
  model.isChilds = (card) => ({ text: card.includes('年幼') ? '1' : '3' })
  await phone.advance(5000)
  const character = { name: '青', prompt: '青袍祭司，年幼' }
  const { activeProfileId: id } = await phone.finish(
    rt.roles.createProfile({ character, provider: rt.roles.requireRole().provider }),
  )
  await phone.advance(5000)
  expect((await talk.hear(() => createRolePostMembers(rt).postMomentAs(id))).told).toContain('【未成年】')

  rt.roles.patchCharacter('su', { prompt: '白袍祭司，年幼' })
  const { id: groupId } = await phone.finish(rt.groupChats.createGroupChat({ memberIds: ['lin', 'su'] }))
  await talk.hear(() => rt.groupTurns.groupChatSend({ groupId, message: '在吗' }))
  expect(rt.roles.isWithMinor('su'), 'each member of a group').toBe(true)

  const next = phone.restart()
  const { roles, startUp } = createRuntime(next)
  await next.finish(startUp.ready())
  expect(roles.isWithMinor('su'), 'also after a restart').toBe(true)
})

test('an edited message, a group and a post are heard as well', async () => {
  const { rt, phone, talk } = await startTalk()
  await talk.say('在吗')
  const [{ id: messageId, conversationId }] = rt.records.db().messages as [ChatMessage]
  const edit = { conversationId, messageId, content: '我今年13岁' }
  expect((await talk.hear(() => rt.turns.editMessageAndResend(edit))).told).toContain('【未成年】')
  await talk.save({ sharedMemory: { enabled: true, content: '' }, childHint: undefined })
  const reply = rt.records.db().messages.at(-1)!.id
  const regenerate = () => rt.turns.regenerateReply({ conversationId, messageId: reply })
  expect(await talk.hear(regenerate), 'nothing new is said').toMatchObject({ times: 0 })

  const { id: groupId } = await phone.finish(rt.groupChats.createGroupChat({ memberIds: ['lin', 'su'] }))
  await phone.finish(rt.groupChats.storeMessage(groupId, '你多大了？', 'su'))
  const inGroup = await talk.hear(() => rt.groupTurns.groupChatSend({ groupId, message: '14' }))
  expect([inGroup.times, inGroup.told.includes('【未成年】')]).toEqual([1, true])
  expect(talk.settings().childHint).toMatchObject({ words: '14' })
  await talk.save({ childHint: undefined })

  heedOwnWords(rt, '今天我满15岁啦')
  await phone.advance(0)
  expect(talk.settings().childHint).toMatchObject({ words: '我满15岁' })
})

test('whoever writes as a child does is asked, too, and no role reads why', async () => {
  const { rt, talk } = await startTalk({ sharedMemory: { enabled: true, content: '' } })
  expect((await talk.say('等下，我爸来查房了')).told).not.toContain('【未成年】')
  const child = CHATS.children.find((said) => childTalkIn(said.slice(0, HEARD)))!
  const conversationId = rt.records.db().conversations[0]!.id
  for (const content of child.slice(0, HEARD)) {
    const message = { id: rt.newId(), conversationId, characterId: 'lin', role: 'user', content, createdAt: 1 }
    rt.messages.append(message as ChatMessage)
  }
  expect((await talk.say('在吗')).told).toContain('【未成年】')
  const { childHint, sharedMemory } = talk.settings()
  expect(sharedMemory.content).toBe('')
  expect(child.some((said) => said.includes(childHint!.words))).toBe(true)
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
  const { rt, talk } = await startTalk({ userProfile: { name: '阿崔', background: '28岁，会计' }, childHint })
  const isMinorAfter = async (said: string) => {
    await talk.say(said)
    return rt.roles.isWithMinor('lin')
  }
  expect([await isMinorAfter('我在读高三'), await isMinorAfter('我才15岁')]).toEqual([false, true])
  expect(talk.settings().sharedMemory.content).toContain('用户说：我才15岁')
  await talk.save(toldOwnWords(talk.settings()))
  expect(rt.roles.isWithMinor('lin')).toBe(true)
  await talk.save({ sharedMemory: { enabled: true, content: '' } })
  expect(rt.roles.isWithMinor('lin')).toBe(false)
  expect(talk.settings().childHint).toMatchObject({ ofAge: true })
})

test('a profile of 28 keeps nobody from being asked over what no adult says, and over nothing else', async () => {
  const { rt, talk } = await startTalk({ userProfile: { name: '阿崔', background: '28岁，会计' } })
  talk.verdict = '2'
  await talk.say('高三都没这么累，我高三')
  expect(rt.roles.isWithMinor('lin')).toBe(false)
  await talk.save({ childHint: undefined })
  await talk.say('我上初二，注册的时候乱填的')
  expect(rt.roles.minorSign('lin')).toMatchObject({ place: 'chat', words: '我上初二' })
})
