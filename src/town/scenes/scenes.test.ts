import { expect, test } from 'vitest'
import { type RolesOptions, startWithRoles } from '../../../dev/phone/apps/test-roles'
import type { MemoryEntry } from '../../relations/types'
import { HOUR_MS } from '../../runtime/basics/date-rules'
import { normalizeCityState } from '../state-rules'
import type { CityState } from '../types'
import { recordVisit } from '../visit-rules'
import type { SceneTown } from './asking'
import { chunkSceneLines, rememberScenes } from './scene-memory-rules'
import { syncScenes } from './scene-rules'
import { createSceneRunner } from './scene-runner'

const start = async (options: RolesOptions = {}) => {
  const app = await startWithRoles({ platform: 'android', ...options })
  const { rt, phone } = app
  let state = normalizeCityState({ enabled: true })
  const now = () => phone.clock.now()
  const mutate = async (change: (state: CityState) => CityState) => {
    const folk = { roles: rt.records.settings().profiles, platform: phone.platform, newId: rt.newId, now: now() }
    const next = syncScenes(change(syncScenes(state, folk)), folk)
    const { entries, state: remembered } = rememberScenes(next, state, rt.records.db().memoryEntries, {
      newId: rt.newId,
      now: now(),
      placeName: () => '咖啡厅',
    })
    state = remembered
    rt.records.db().memoryEntries = entries
    return town.snapshot()
  }
  const town: SceneTown = {
    state: () => state,
    mutate,
    snapshot: () => ({ ...state, places: [], people: [], lifeEnabled: false, life: {} }),
    places: () => [{ id: 'cafe', name: '咖啡厅', icon: '', district: 'daily', x: 7, y: 37 }],
    busy: () => [],
  }
  const runner = createSceneRunner(rt, town)
  let visits = 0
  return {
    ...app,
    runner,
    town,
    scene: () => state.scenes[state.scenes.length - 1]!,
    said: () => state.scenes.flatMap(({ messages }) => messages.map(({ name, content }) => `${name}：${content}`)),
    /** They come to the café, as their days or their own feet take them there. */
    arrive: (...people: string[]) =>
      mutate((before) =>
        people.reduce(
          (city, actor) =>
            recordVisit(city, { actor, placeId: 'cafe', at: now(), key: `visit${++visits}`, visibility: 'public' }),
          before,
        ),
      ),
    leave: (person: string) =>
      mutate((before) => {
        const { [person]: _, ...positions } = before.positions
        return { ...before, positions }
      }),
    run: () => phone.finish(runner.members.cityRunSocial()),
  }
}

test('who is at one place at the same time meets, talks in rounds, and remembers what was heard', async () => {
  const { rt, model, runner, phone, scene, said, arrive, leave, run } = await start()
  await arrive('lin', 'su')
  model.answers = [{ text: '早' }, { text: 'pass！' }]
  await run()
  await arrive('user')
  expect(scene()).toMatchObject({ members: ['lin', 'su', 'user'], roundNeeded: 2, roundDone: 1, newcomers: ['user'] })

  model.answers = [{ text: '' }, { text: '{"say":"嗯"}' }]
  await run()
  expect(said()).toEqual(['林：早'])
  expect(scene().error).toBe('有位角色暂时没接上话，你可以稍后让大家继续。')

  model.answers = [{ text: '你来啦' }, { text: '坐这里' }]
  await phone.finish(runner.members.citySceneSend(scene().id, '你们好'))
  await phone.finish(phone.advance(1))
  expect(said()).toEqual(['林：早', '小满：你们好', '林：你来啦', '苏：坐这里'])
  expect(scene().error).toBe('')
  expect(rt.memories.linesOf('su').map(({ content }) => content)).toEqual([
    '【小城现场·咖啡厅】\n林：早\n小满：你们好\n林：你来啦\n苏：坐这里',
  ])

  await leave('su')
  await leave('lin')
  expect(scene()).toMatchObject({ status: 'closed', members: [] })
  await expect(runner.members.citySceneSend(scene().id, '再见')).rejects.toThrow('现场已经变化，你已不在这里')
  await expect(runner.members.citySceneContinue(scene().id)).rejects.toThrow('这场相遇已结束')
})

test('another role begins each round, and three speak at most', async () => {
  const { model, runner, phone, scene, arrive, run } = await start({ others: { a: {}, b: {} } })
  model.usual = ({ system }) => ({ text: /「(.)」/.exec(system)?.[1] ?? '?' })
  await arrive('a', 'b', 'lin', 'su')
  await run()
  for (const _ of [2, 3]) {
    await phone.finish(runner.members.citySceneContinue(scene().id))
    await run()
  }
  const speakers = scene().messages.map(({ speaker }) => speaker)
  expect(speakers.join(' ')).toBe('a b lin b lin su lin su a')
})

test('what no longer fits is stopped and not paid for; nobody is asked while the app is away', async () => {
  const { model, runner, phone, scene, said, arrive, holdAnswer, run } = await start()
  const { http } = phone.answers
  const signals: (AbortSignal | null | undefined)[] = []
  phone.answers.http = (url, init) => {
    signals.push(init?.signal)
    return http(url, init)
  }
  phone.hide()
  await arrive('lin', 'su', 'user')
  await run()
  expect(model.asked).toHaveLength(0)

  phone.show()
  const answer = holdAnswer()
  runner.kick()
  await phone.advance(1)
  expect(model.asked).toHaveLength(1)
  await phone.finish(runner.members.citySceneSend(scene().id, '等等'))
  expect(signals[0]?.aborted).toBe(true)
  answer({ text: '太迟了' })
  await phone.advance(1)
  await run()
  expect(said()).toEqual(['小满：等等', '苏：在想你', '林：在想你'])

  // The one who is speaking when the user looks away is heard; the next one waits.
  const last = holdAnswer()
  await phone.finish(runner.members.citySceneContinue(scene().id))
  await phone.advance(1)
  const asked = model.asked.length
  phone.hide()
  last({ text: '我在' })
  await phone.advance(HOUR_MS / 60)
  expect(said().pop()).toBe('林：我在')
  expect(model.asked).toHaveLength(asked)
  phone.show()
  await run()
  expect(said().slice(-2)).toEqual(['林：我在', '苏：在想你'])
})

test('a scene that was put away opens again only for somebody new, or when scenes are switched on anew', async () => {
  const { runner, phone, town, scene, arrive, run } = await start()
  await arrive('lin', 'su')
  await phone.finish(runner.members.citySceneClose(scene().id))
  await run()
  expect(town.state().scenes).toHaveLength(1)
  await phone.finish(runner.members.citySetSocialEnabled(false))
  await phone.finish(runner.members.citySetSocialEnabled(true))
  expect(town.state().scenes.map(({ status }) => status)).toEqual(['closed', 'active'])
})

test('a visit of the user is told to those who may know of it: the partner first, three at most', async () => {
  const { model, runner, phone, town, arrive, leave, run } = await start({ others: { a: {}, b: {}, c: {} } })
  model.usual = () => ({ text: '好的，{"come":true,"reason":"想见你"}' })
  await phone.finish(runner.members.citySetPartner('c'))
  await arrive('user')
  await run()
  await run()
  expect(town.state().noticeDeliveries.map(({ actor, status }) => [actor, status])).toEqual([
    ['c', 'coming'],
    ['lin', 'coming'],
    ['su', 'coming'],
  ])
  expect(town.state().invitations[0]).toMatchObject({ kind: 'encounter', status: 'accepted', trackingGrant: '' })

  await leave('user')
  await run()
  expect(town.state().invitations.map(({ status }) => status)).toEqual(['cancelled', 'cancelled', 'cancelled'])

  const secretly = (key: string) =>
    town.mutate((state) => recordVisit(state, { actor: 'user', placeId: 'cafe', at: phone.clock.now(), key }))
  await secretly('secret1')
  await run()
  expect(town.state().noticeDeliveries).toHaveLength(3)
  await phone.finish(runner.members.cityGrantTracking(true))
  await leave('user')
  await phone.advance(1)
  await secretly('secret2')
  await run()
  expect(town.state().noticeDeliveries.slice(3)).toMatchObject([{ actor: 'c', status: 'coming' }])
  await phone.finish(runner.members.cityGrantTracking(true))
  expect(town.state().invitations.map(({ status }) => status)).not.toContain('accepted')
})

test('a long talk fills several entries, up to a full memory, and leaves alone what the user has rewritten', async () => {
  expect(chunkSceneLines('一二三四五\n\n六\n七八', 4)).toEqual(['一二三四', '五\n六', '七八'])

  const { rt, phone, town, scene, arrive } = await start()
  await arrive('lin', 'su')
  const state = town.state()
  const says = (length: number, id: string) => ({
    ...state,
    scenes: [
      {
        ...scene(),
        messages: [{ id, speaker: 'lin', name: '林', content: '雨'.repeat(length), at: 1, audience: ['lin'] }],
      },
    ],
  })
  const remember = (entries: MemoryEntry[], length: number) =>
    rememberScenes(says(length, rt.newId()), state, entries, {
      newId: rt.newId,
      now: phone.clock.now(),
      placeName: () => '咖啡厅',
    })
  const long = remember([], 900)
  expect(long.entries.map(({ content }) => content.split('\n')[0])).toEqual([
    '【小城现场·咖啡厅】',
    '【小城现场·咖啡厅（续）】',
    '【小城现场·咖啡厅（续）】',
  ])
  expect(long.forget([...long.entries])).toEqual([])

  const rewritten = { ...long.entries[0]!, content: '那天下雨\n我们躲在店里' }
  const longer = remember([rewritten], 2)
  expect(longer.entries.map(({ content }) => content)).toEqual([
    '【小城现场·咖啡厅】\n那天下雨\n我们躲在店里\n林：雨雨',
  ])
  expect(longer.forget(longer.entries)).toEqual([rewritten])

  const full = Array.from({ length: 199 }, (_, at) => ({ ...rewritten, id: `${at}`, citySceneId: undefined }))
  const last = remember(full, 900)
  expect(last.entries).toHaveLength(200)
  expect(last.state.scenes[0]?.memorySkipped).toEqual({ lin: true })
})
