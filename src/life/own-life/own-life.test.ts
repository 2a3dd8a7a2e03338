/*
 * Tries the tool with which a role changes its own simulated life, inside a running app with a
 * planned day. startLife builds that day first, since activities can only rewrite entries that
 * already exist. The tests then follow a change through the stored day, the character and the chat
 * prompt, through the schedule that works chats into the day, and through refusals and failed
 * saves that must leave everything as it was.
 */
import { expect, test } from 'vitest'
import { type RolesOptions, startWithRoles } from '#dev/phone/apps/test-roles'
import { runOfferedTool } from '#dev/phone/apps/test-tools'

const startLife = async (options: RolesOptions = {}) => {
  // The options are spread last, so a test can replace the platform or the settings.
  const app = await startWithRoles({
    platform: 'android',
    settings: { worldSystem: { enabled: true, startedAt: 1 } },
    ...options,
  })
  const { rt, phone } = app
  // Today is forced so that version 1 of the day exists before a test asks for an entry.
  await phone.finish(rt.worldDays.runWorldSchedule({ forceToday: true, notify: false }))
  const context = { roleId: 'lin', conversationId: 'c', ownChat: true }
  // Read afresh on each call, because a change puts a new day in place of the old one.
  const day = () => rt.worldDays.timelineOf({ characterId: 'lin' })!
  return {
    ...app,
    day,
    dinner: () =>
      day().entries.find(({ activityType, startAt }) => activityType === 'meal' && startAt > phone.clock.now())!,
    shape: (input: object) => phone.finish(runOfferedTool(rt, 'shape_my_life', input, context)),
    prompt: () => {
      const toolNames = rt.toolList.listLocalTools(context).map(({ name }) => name)
      return rt.prompts.buildChatPrompt('lin', '2026-03-03', { toolNames, ownChat: true })
    },
  }
}

test('a role shapes its life without a question, also while the user looks at another role', async () => {
  const { rt, phone, day, dinner, shape, prompt } = await startLife()
  expect(prompt()).toContain('【自主生活】')
  // The prompt gives the ids of the free entries, and the tool accepts an activity only by such an
  // id.
  expect(prompt()).toContain(`{"entryId":"${dinner().id}"`)
  const told: string[] = []
  phone.events.on('vemo-android-life-changed', () => told.push('changed'))
  // The tool must write to the role in its context, "lin", and not to the one now active, which
  // line by line below keeps its empty identity.
  await phone.finish(rt.roles.switchProfile('su'))
  // The id is kept beforehand because the title is about to change, and the id is not.
  const { id } = dinner()

  const answer = await shape({
    profile: { identity: ' 陶艺师 ', sleepStart: '00:30', interests: ['陶', ' '] },
    activities: [{ entryId: id, title: '去河边吃面', location: '河边' }],
  })
  expect(answer).toMatchObject({ ok: true, profile: { identity: '陶艺师', sleepStart: '00:30', interests: ['陶'] } })
  expect(rt.roles.findRole('lin')!.character.worldProfile.identity).toBe('陶艺师')
  expect(rt.roles.findRole('su')!.character.worldProfile.identity).toBe('')
  expect(day()).toMatchObject({ version: 2 })
  expect(day().entries.find((entry) => entry.id === id)).toMatchObject({
    title: '去河边吃面',
    location: '河边',
    source: 'android_self_planned',
  })
  // Profile and plan changed together, yet the change is announced once per call.
  expect(told).toEqual(['changed'])
  // Null stands for no activities, so the profile alone is enough.
  expect(await shape({ profile: { workLocation: '河边' }, activities: null })).toMatchObject({ ok: true })
  expect(phone.dialogTexts).toEqual([])
})

test('a chat cuts what the role has planned, and leaves the rest of the plan alone', async () => {
  const { phone, rt, chat, day, shape } = await startLife()
  const run = () => phone.finish(rt.worldDays.runWorldSchedule())
  // Without an offset the text is read as local time.
  const at = (clock: string) => new Date(`2026-03-03T${clock}`).getTime()
  const until = (clock: string) => phone.advance(at(clock) - phone.clock.now())
  const evening = day().entries.find(({ startAt }) => startAt === at('19:50'))!
  await shape({ activities: [{ entryId: evening.id, title: '去听现场', location: '海边' }] })
  const plans = () => day().entries.filter(({ title }) => title === '去听现场')
  const [plan] = plans()

  await until('19:00')
  await chat('lin', '吃饭了吗')
  await run()
  // The chat at 19:00 comes before the plan at 19:50, so the plan stays whole. Only its place in
  // the order may shift, as the chat enters the day.
  expect(plans()).toEqual([{ ...plan, sortOrder: expect.any(Number) }])

  await until('21:00')
  await chat('lin', '好听吗')
  await run()
  // The chat at 21:00 falls inside the plan and cuts it in two. The first part keeps the id and
  // the start, the second runs to the old end at 22:50, and both keep the place and the source.
  expect(plans()).toMatchObject([
    { id: plan!.id, startAt: at('19:50'), location: '海边', source: 'android_self_planned' },
    { endAt: at('22:50'), location: '海边', source: 'android_self_planned' },
  ])
  // Its own plan is no news of the two.
  expect([day().version, rt.worldDays.countDayUpdates(day())]).toEqual([4, 2])
  // The second part needs an id of its own, or a later change could not tell the two apart.
  const ids = day().entries.map(({ id }) => id)
  expect(new Set(ids).size).toBe(ids.length)
})

test('what is not free stays, and half a wish changes nothing', async () => {
  const { rt, phone, day, dinner, shape } = await startLife()
  const [morning] = day().entries
  const plan = { entryId: dinner().id, title: '散步' }
  // Day and profiles are frozen as text together, so one comparison after all the refusals shows
  // that neither was touched.
  const before = JSON.stringify([day(), rt.records.settings().profiles])
  // Some wishes are half valid: a good plan beside a bad time, or a free entry beside one that is
  // not. The good half must not be stored either.
  for (const [input, reason] of [
    [{}, '请提供要调整的生活设定或自由安排'],
    [{ profile: { sleepStart: '9:00' }, activities: [plan] }, '作息时间请用 HH:mm'],
    [{ profile: { identity: 3 } }, '生活设定需要文字'],
    [{ profile: { interests: '读书' } }, '兴趣需要文字列表'],
    [{ activities: Array(9).fill(plan) }, '一次最多调整8个自由安排'],
    [
      { profile: { identity: '医生' }, activities: [plan, { ...plan, entryId: morning!.id }] },
      '只能调整今天尚未开始的自由安排',
    ],
    [{ activities: [{ ...plan, title: ' ' }] }, '安排需要标题'],
  ] as const) {
    await expect(shape(input)).rejects.toThrow(reason)
  }
  expect(JSON.stringify([day(), rt.records.settings().profiles])).toBe(before)

  // A save that fails takes the plan back.
  const { persistDb } = rt.records
  // The new day is put in place before the save, so a failing save is what makes the tool put the
  // old one back.
  rt.records.persistDb = async () => {
    throw new Error('存储空间不足')
  }
  await expect(shape({ activities: [plan] })).rejects.toThrow('存储空间不足')
  // Back at version 1: the old day itself returns, not a further version with the old contents.
  expect(day().version).toBe(1)
  rt.records.persistDb = persistDb

  rt.roles.patchCharacter('lin', { androidWorldAutonomy: false })
  // Once autonomy is switched off the tool is no longer offered, so the call fails before it runs.
  await expect(shape({ activities: [plan] })).rejects.toThrow('not offered')
  expect(phone.dialogTexts).toEqual([])
})

test('elsewhere than on Android a role has no say', async () => {
  // The world is switched on here as well, so the platform alone makes the difference.
  const { prompt, shape } = await startLife({ platform: 'ios' })
  expect(prompt()).not.toContain('自主生活')
  await expect(shape({ profile: { identity: '医生' } })).rejects.toThrow('not offered')
})
