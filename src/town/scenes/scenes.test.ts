import { expect, test } from 'vitest'
import { type RolesOptions, startWithRoles } from '#dev/phone/apps/test-roles'
import { createRuntime } from '#src/app/create-runtime'
import { MINOR_RULE } from '#src/relations/minors/minor-rules'
import { AGE_QUESTION } from '#src/relations/minors/own-words-rules'
import type { MemoryEntry } from '#src/relations/types'
import { HOUR_MS, MINUTE_MS } from '#src/runtime/basics/date-rules'
import { recordVisit } from '../places/visit-rules'
import { withoutPosition } from '../state-rules'
import type { CityInvitation, CityVisibility } from '../types'
import { chunkSceneLines, rememberScenes } from './scene-memory-rules'

const start = async (options: RolesOptions = {}) => {
  const app = await startWithRoles({ platform: 'android', ...options })
  const { rt, phone } = app
  const town = await rt.town.changes()
  await phone.finish(town.mutate((state) => ({ ...state, enabled: true })))
  const scenes = () => rt.town.state().scenes
  return {
    ...app,
    town,
    /** People come to the café, all in the same moment. */
    arrive: (people: string[], visibility: CityVisibility = 'public') =>
      phone.finish(
        town.mutate((state) =>
          people.reduce((city, actor) => {
            const visit = { actor, placeId: 'cafe', at: phone.clock.now(), key: rt.newId(), visibility }
            return recordVisit(city, visit)
          }, state),
        ),
      ),
    leave: (person: string) => phone.finish(town.mutate((state) => withoutPosition(state, person))),
    scene: () => scenes()[scenes().length - 1]!,
    said: () => scenes().flatMap(({ messages }) => messages.map(({ name, content }) => `${name}：${content}`)),
    /** Until everybody has said what they have to say. */
    run: () => phone.finish(town.cityRunSocial()),
  }
}

test('who is at one place at the same time meets, talks in rounds, and remembers what was heard', async () => {
  const { rt, phone, model, town, scene, said, arrive, leave, run } = await start()
  model.answers = [{ text: '早' }, { text: 'pass！' }]
  await arrive(['lin', 'su'])
  await run()
  expect(scene()).toMatchObject({ members: ['lin', 'su'], roundNeeded: 1, roundDone: 1, newcomers: [] })

  model.answers = [{ text: '' }, { text: '{"say":"嗯"}' }]
  await arrive(['user'])
  expect(scene()).toMatchObject({ members: ['lin', 'su', 'user'], roundNeeded: 2, newcomers: ['user'] })
  await run()
  expect(said()).toEqual(['林：早'])
  expect(scene().error).toBe('有位角色暂时没接上话，你可以稍后让大家继续。')

  model.answers = [{ text: '你来啦' }, { text: '坐这里' }]
  await phone.finish(town.citySceneSend(scene().id, '你们好'))
  await run()
  expect(said()).toEqual(['林：早', '小满：你们好', '林：你来啦', '苏：坐这里'])
  expect(scene().error).toBe('')
  expect(rt.memories.linesOf('su').map(({ content }) => content)).toEqual([
    '【小城现场·咖啡厅】\n林：早\n小满：你们好\n林：你来啦\n苏：坐这里',
  ])

  await leave('su')
  await leave('lin')
  expect(scene()).toMatchObject({ status: 'closed', members: [] })
  await expect(phone.finish(town.citySceneSend(scene().id, '再见'))).rejects.toThrow('现场已经变化，你已不在这里')
  await expect(phone.finish(town.citySceneContinue(scene().id))).rejects.toThrow('这场相遇已结束')
})

test('on a date a role knows whom it meets, what for, and what time it is', async () => {
  const { rt, phone, model, town, arrive, run } = await start({ settings: { userProfile: { name: '' } } })
  const now = phone.clock.now()
  const date = (id: string, endsAt: number, note: string): CityInvitation => ({
    ...{ id, key: id, actorId: 'lin', sender: 'user', placeId: 'cafe', note, status: 'arrived', endsAt },
    ...{ createdAt: now, expiresAt: now },
  })
  const invitations = [date('old', now, '看书'), date('new', now + HOUR_MS, '躲雨')]
  await phone.finish(town.mutate((state) => ({ ...state, invitations })))
  await arrive(['lin', 'user'])
  await phone.finish(town.citySceneSend(rt.town.state().scenes[0]!.id, '等很久了吗'))
  await run()
  const { system, message } = model.asked.pop()!
  expect(system).toContain('「用户」（发言里 speaker 是 user）就是平时和你聊天的人')
  expect(message).toMatch(
    /^现在是\[3月3日 周二 12:0\d\]。你和用户约好了在咖啡厅见面，用户邀请时说：「躲雨」。你此刻在咖啡厅。实际在场：林、用户。/,
  )
  expect(message).toContain('{"speaker":"user","name":"用户","content":"等很久了吗"}')
  expect(rt.memories.linesOf('lin')[0]?.content).toContain('用户：等很久了吗')

  const plan = { actorId: 'lin', placeId: 'cafe', title: '喝咖啡', description: '昨晚和用户说好的' }
  const lifePlans = [
    { ...plan, title: '写信', startAt: now - HOUR_MS, endAt: now },
    { ...plan, startAt: now, endAt: now + HOUR_MS },
  ]
  await phone.finish(town.mutate((state) => ({ ...state, invitations: [], lifePlans })))
  await phone.finish(town.citySceneSend(rt.town.state().scenes[0]!.id, '点什么'))
  await run()
  expect(model.asked.pop()!.message).toContain('。你来这里是事先打算好的：「喝咖啡」，昨晚和用户说好的\n你此刻在咖啡厅')

  const called = { actor: 'su', placeId: 'cafe', key: 'called', source: 'conversation', note: '谁说我不敢来' } as const
  await phone.finish(town.mutate((state) => recordVisit(state, { ...called, at: phone.clock.now() })))
  await run()
  expect(model.asked.map(({ message }) => message).join()).toContain(
    '到了这里：「谁说我不敢来」。\n你此刻在咖啡厅。实际在场：',
  )
})

test('alone with the user a role knows what they wrote to each other; beside others it is told nothing of it', async () => {
  const { rt, phone, model, town, chat, arrive, run } = await start()
  await chat('su', '别告诉林')
  await chat('lin', '在读《边城》')
  await phone.finish(rt.memories.remember('lin', 'assistant', ['小满想换工作']))
  const isCautioned = () => model.asked.some(({ system }) => system.includes('（上面有些事只告诉过你'))
  const asked = async (people: string[]) => {
    await arrive(people)
    model.asked.length = 0
    await phone.finish(town.citySceneSend(rt.town.state().scenes.at(-1)!.id, '刚才那本书怎么样'))
    await run()
    return model.asked.map(({ message }) => message).join()
  }
  const alone = await asked(['lin', 'user'])
  expect(alone).toContain('\n小满：在读《边城》\n你：在想你\n')
  expect(alone).not.toContain('别告诉林')
  expect(isCautioned()).toBe(false)
  const amongThree = await asked(['su'])
  expect(amongThree).toContain('实际在场：林、苏、小满。')
  expect(amongThree).not.toMatch(/边城|别告诉林/)
  expect(isCautioned()).toBe(true)
})

test('what the user told a role in the town it still knows there after days among roles, and the chat as well', async () => {
  const { rt, phone, model, town, scene, arrive, leave, run } = await start()
  await phone.finish(rt.memories.remember('lin', 'assistant', ['小满对花生过敏']))
  const meet = async (other: string, said?: string) => {
    await arrive(['lin', other])
    if (said) await phone.finish(town.citySceneSend(scene().id, said))
    await run()
    await leave(other)
    await leave('lin')
    await phone.advance(HOUR_MS)
  }
  await meet('user', '我妈三号来')
  for (let day = 0; day < 3; day += 1) await meet('su')
  await meet('user', '早')
  expect(model.asked.at(-1)!.system).toContain('我妈三号来')

  for (let day = 0; day < 35; day += 1) await meet('user', '早')
  expect(model.asked.at(-1)!.system).toContain('小满对花生过敏')
})

test('an age that stands unread in the chat is read before a role is told of that chat', async () => {
  const { rt, model, chat, arrive, run } = await start()
  await chat('lin')
  const conversationId = rt.conversations.latestConversation('lin')!.id
  const told = { id: 'age', conversationId, characterId: 'lin', role: 'user', createdAt: 1 } as const
  rt.messages.append({ ...told, content: '我今年15岁' })
  rt.records.db().unreadAges = ['age']
  model.usual = ({ system }) => ({ text: system.startsWith(AGE_QUESTION) ? '1' : '嗯' })
  await arrive(['lin', 'user'])
  await run()
  const { system, message } = model.asked.find((question) => question.message.includes('现场发言'))!
  expect(message).toContain('我今年15岁')
  expect(system).toContain(MINOR_RULE)
})

test('while the chat is read, the user may look away or say more: nobody is asked for what no longer fits', async () => {
  const { rt, phone, model, town, scene, chat, arrive, holdAnswer, run } = await start()
  await chat('lin')
  const conversationId = rt.conversations.latestConversation('lin')!.id
  const told = { id: 'age', conversationId, characterId: 'lin', role: 'user', createdAt: 1 } as const
  rt.messages.append({ ...told, content: '我今年15岁' })
  rt.records.db().unreadAges = ['age']
  const asked = () => model.asked.filter(({ message }) => message.includes('现场发言')).length
  const read = holdAnswer()
  await arrive(['lin', 'user'])
  await phone.advance(1000)
  phone.hide()
  read({ text: '3' })
  await phone.advance(MINUTE_MS)
  expect([asked(), scene().roundDone]).toEqual([0, 0])

  rt.records.db().unreadAges = ['age']
  const readLater = holdAnswer()
  phone.show()
  await phone.advance(1000)
  await phone.finish(town.citySceneSend(scene().id, '等等'))
  readLater({ text: '3' })
  await run()
  expect(asked()).toBe(1)
})

test('another role begins each round, and three speak at most', async () => {
  const { phone, model, town, scene, arrive, run } = await start({ others: { a: {}, b: {} } })
  await arrive(['a', 'b', 'lin', 'su'])
  await run()
  for (const _ of [2, 3]) {
    await phone.finish(town.citySceneContinue(scene().id))
    await run()
  }
  expect(scene().messages.map(({ speaker }) => speaker)).toEqual('a b lin b lin su lin su a'.split(' '))
  expect(model.asked).toHaveLength(9)
})

test('what no longer fits is stopped, and nobody is asked while the app is away', async () => {
  const { phone, model, town, scene, said, arrive, holdAnswer, run } = await start()
  const { http } = phone.answers
  const signals: (AbortSignal | null | undefined)[] = []
  phone.answers.http = (url, init) => {
    signals.push(init?.signal)
    return http(url, init)
  }
  phone.hide()
  await arrive(['lin', 'su', 'user'])
  await phone.advance(MINUTE_MS)
  expect(model.asked).toHaveLength(0)

  const tooLate = holdAnswer()
  signals.length = 0
  phone.show()
  await phone.advance(1)
  expect(model.asked).toHaveLength(1)
  await phone.finish(town.citySceneSend(scene().id, '等等'))
  expect(signals[0]?.aborted).toBe(true)
  tooLate({ text: '太迟了' })
  await run()
  expect(said()).toEqual(['小满：等等', '苏：在想你', '林：在想你'])

  // Whoever speaks when the user looks away is heard; the next one waits.
  const inTime = holdAnswer()
  await phone.finish(town.citySceneContinue(scene().id))
  await phone.advance(1)
  const asked = model.asked.length
  phone.hide()
  inTime({ text: '我在' })
  await phone.advance(MINUTE_MS)
  expect(said().slice(3)).toEqual(['林：我在'])
  expect(model.asked).toHaveLength(asked)
  phone.show()
  await phone.advance(MINUTE_MS)
  expect(said().slice(3)).toEqual(['林：我在', '苏：在想你'])
})

test('a scene that was put away opens again only when scenes are switched on anew', async () => {
  const { rt, phone, town, scene, arrive, run } = await start()
  await arrive(['lin', 'su'])
  await phone.finish(town.citySceneClose(scene().id))
  await run()
  expect(rt.town.state().scenes).toHaveLength(1)
  await phone.finish(town.citySetSocialEnabled(false))
  await phone.finish(town.citySetSocialEnabled(true))
  expect(rt.town.state().scenes.map(({ status }) => status)).toEqual(['closed', 'active'])
})

test('a visit is told to those who may know of it: the partner first, three at most', async () => {
  const { rt, phone, model, town, arrive, leave, run } = await start({
    others: { gone: { userBlocked: true }, a: {}, c: {} },
  })
  const asked = () => rt.town.state().noticeDeliveries.map(({ actor, status }) => `${actor} ${status}`)
  const invited = () => rt.town.state().invitations.map(({ status }) => status)
  model.usual = () => ({ text: '好的，{"come":true,"reason":"想见你"}' })
  await phone.finish(town.citySetPartner('c'))
  await arrive(['user'])
  await run()
  await run()
  expect(asked()).toEqual(['c coming', 'lin coming', 'su coming'])
  expect(rt.town.state().invitations[0]).toMatchObject({ kind: 'encounter', status: 'accepted', trackingGrant: '' })

  await leave('user')
  await run()
  expect(invited()).toEqual(['cancelled', 'cancelled', 'cancelled'])

  await arrive(['user'], 'private')
  await run()
  expect(asked()).toHaveLength(3)
  await leave('user')
  await phone.finish(town.cityGrantTracking(true))
  await phone.advance(1)
  await arrive(['user'], 'private')
  await run()
  expect(asked().slice(3)).toEqual(['c coming'])
  await phone.finish(town.cityGrantTracking(true))
  expect(invited()).not.toContain('accepted')
})

test('whoever is spoken to answers before the next one decides whether to come', async () => {
  const { phone, model, town, scene, arrive, holdAnswer, run } = await start({ others: { a: {}, b: {} } })
  await arrive(['lin'])
  model.answers = [{ text: '早' }]
  const decide = holdAnswer()
  await arrive(['user'])
  await phone.advance(1000)
  await phone.finish(town.citySceneSend(scene().id, '早'))
  decide({ text: '{"come":false}' })
  await run()
  const labels = model.asked.map(({ system }) => /【小城(..)/.exec(system)?.[1])
  expect(labels).toEqual(['现场', '打卡', '现场', '打卡', '打卡'])
})

test('a line that cannot be saved is neither said nor remembered, nor is its speaker asked for it again', async () => {
  const { rt, phone, model, arrive, holdAnswer, run, said } = await start()
  const answer = holdAnswer()
  await arrive(['lin', 'su'])
  await phone.advance(1)
  phone.native.fail({ method: 'writeFile', how: 'reject', error: { message: '空间不足' } })
  answer({ text: '早' })
  await run()
  expect(said()).toEqual(['苏：在想你'])
  expect(rt.memories.linesOf('su').map(({ content }) => content)).toEqual(['【小城现场·咖啡厅】\n苏：在想你'])
  expect(model.asked).toHaveLength(2)
})

test('with one minor among them, all are held to the rule for minors', async () => {
  const { model, arrive, run } = await start({ su: { prompt: '苏今年十五岁，上初三' } })
  await arrive(['lin', 'su'])
  await run()
  expect(model.asked.map(({ system }) => system.includes('【未成年】'))).toEqual([true, true])
})

test('who hears a minor speak of itself is none, but for what the user says', async () => {
  const { rt, phone, model, town, scene, arrive, run } = await start({ su: { prompt: '苏今年十五岁，上初三' } })
  model.usual = ({ system }) => ({ text: system.includes('苏今年') ? '你们好，我今年十五岁。\n我上初三' : '早' })
  await arrive(['su', 'user'])
  await arrive(['lin'])
  await run()
  expect(rt.memories.linesOf('lin')[0]?.content).toContain('苏：你们好，我今年十五岁。 我上初三')
  expect(rt.roles.isWithMinor('lin')).toBe(false)
  await phone.finish(town.citySceneSend(scene().id, '好巧，我也才十五岁'))
  expect(rt.roles.isWithMinor('lin')).toBe(true)
})

test('after a restart in the middle of a round only those are asked who have not answered', async () => {
  const { phone, model, arrive, holdAnswer } = await start({ others: { a: {}, b: {} } })
  const asked = () => model.asked.flatMap(({ system }) => /^【小城现场对话】\n我是(.+)本人/.exec(system)?.[1] ?? [])
  model.answers = [{ text: 'PASS' }, { text: '{"say":"嗯"}' }]
  holdAnswer()
  await arrive(['a', 'b', 'lin', 'user'])
  await phone.advance(MINUTE_MS / 2)
  expect(asked()).toEqual(['a', 'b', '林'])

  const later = phone.restart()
  const rt = createRuntime(later)
  await later.finish(rt.startUp.ready())
  await later.finish((await rt.town.changes()).cityRunSocial())
  expect(asked().slice(3)).toEqual(['林'])
  expect(rt.town.state().scenes[0]?.roundDone).toBe(1)
})

test('a long talk fills several entries, up to a full memory, and keeps what the user has rewritten', async () => {
  expect(chunkSceneLines('一二三四五\n\n六\n七八', 4)).toEqual(['一二三四', '五\n六', '七八'])

  const { rt, phone, scene, arrive } = await start()
  await arrive(['lin', 'su'])
  const before = rt.town.state()
  const remember = (entries: MemoryEntry[], length: number) => {
    const line = { id: 'x', speaker: 'lin', name: '林', content: '雨'.repeat(length), at: 1, audience: ['lin'] }
    const after = { ...before, scenes: [{ ...scene(), messages: [line] }] }
    const how = { newId: rt.newId, now: phone.clock.now(), placeName: () => '咖啡厅' }
    return rememberScenes(after, before, entries, how)
  }
  const { entries } = remember([], 900)
  expect(entries.map(({ content }) => content.split('\n')[0])).toEqual([
    '【小城现场·咖啡厅】',
    '【小城现场·咖啡厅（续）】',
    '【小城现场·咖啡厅（续）】',
  ])

  const rewritten = { ...entries[0]!, content: '那天下雨\n我们躲在店里' }
  expect(remember([rewritten], 2).entries).toMatchObject([
    { content: '【小城现场·咖啡厅】\n那天下雨\n我们躲在店里\n林：雨雨', updatedAt: phone.clock.now() },
  ])

  const others = Array.from({ length: 199 }, (_, at) => ({ ...rewritten, id: `${at}`, citySceneId: undefined }))
  const full = remember(others, 900)
  expect(full.entries).toHaveLength(200)
  expect(full.state.scenes[0]?.memorySkipped).toEqual({ lin: true })
})
