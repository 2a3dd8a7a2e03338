/*
 * Runs the nursery on a test runtime whose clock moves only when told to, and the growth rules on
 * plain values. A baby lives on only when an operation touches it, so most tests advance the clock
 * first and then look or care, and the missed time is simulated in that call. They then compare
 * the returned baby with the stored event log, which also shows what must not have happened. The
 * last test goes through the tools offered to a role instead of calling the nursery itself.
 */
import { expect, test } from 'vitest'
import { createTestRuntime, type TestRuntimeOptions } from '#dev/phone/apps/test-runtime'
import { runOfferedTool } from '#dev/phone/apps/test-tools'
import { DAY_MS, HOUR_MS } from '#src/runtime/basics/date-rules'
import type { Baby } from '../types'
import { createBaby } from './birth-rules'
import { babyEvent } from './event-rules'
import { babyAgeDays, simulateBaby } from './growth-rules'

/** The records are read, and nothing else of the app is started: months go by faster so. */
const startWithBaby = async (options: TestRuntimeOptions = {}) => {
  const { rt, phone } = createTestRuntime(options)
  // The records have to be loaded first, since the active role is read from them and becomes the
  // co-parent.
  await phone.finish(rt.records.load())
  const coParentCharacterId = rt.roles.activeRoleId()
  const baby = await phone.finish(rt.nursery.createBabyProfile({ coParentCharacterId, name: ' 糯糯 ' }))
  return {
    rt,
    phone,
    baby,
    // Looking is no mere read: it simulates up to now, lets the co-parent help, takes up news for
    // a notice and may save.
    look: () => phone.finish(rt.nursery.getBabyOverview()),
    care: (action: string) => phone.finish(rt.nursery.careForBaby({ babyId: baby.id, action })),
    // Reads the store at the moment of the call and in stored order, so it must be called again
    // after every step that may log something.
    logged: (type: string) => rt.records.db().babySystem.events.filter((event) => event.type === type),
    use: (name: string, input: object = {}, roleId = coParentCharacterId) =>
      phone.finish(runOfferedTool(rt, name, input, { roleId, conversationId: '' })),
  }
}

test('a home has one baby, and one other parent for good', async () => {
  const { rt, phone, baby, look } = await startWithBaby()
  expect(baby).toMatchObject({
    name: '糯糯',
    origin: 'family',
    stage: 'newborn',
    needs: { satiety: 80, energy: 80, comfort: 85, hygiene: 85, stimulation: 60 },
    attachment: { user: 20, coParent: 20 },
    wellbeing: { healthState: 'healthy', moodState: '平静' },
  })
  expect([baby.appearanceTraits.length, baby.temperamentTraits.length]).toEqual([3, 3])
  const { activeProfileId: other } = await phone.finish(rt.roles.createProfile())
  const wish = (coParentCharacterId?: string) => phone.finish(rt.nursery.createBabyProfile({ coParentCharacterId }))
  // Both come out empty after trimming and are refused before any role is looked up.
  for (const nobody of [undefined, ' ']) await expect(wish(nobody)).rejects.toThrow('请先选择共同养育的角色')
  await expect(wish('gone')).rejects.toThrow('共同养育角色不存在')
  await expect(wish(other)).rejects.toThrow('这个家已经有宝宝了，共同养育者是 TA，不能换人')
  // The pattern is anchored because a plain string also matches as a part, and the refusal for
  // another role begins with these same words.
  await expect(wish(baby.coParentCharacterId)).rejects.toThrow(/^这个家已经有宝宝了$/)
  // One event in the log means that none of the refused wishes left a trace.
  expect((await look()).events.map(({ type, idempotencyKey }) => [type, idempotencyKey])).toEqual([
    ['BABY_CREATED', `baby:${baby.id}:created`],
  ])
})

test('care helps at once, every time', async () => {
  const { rt, phone, baby, care, logged } = await startWithBaby()
  await phone.advance(10 * HOUR_MS)
  const fed = await care('feed')
  expect(fed.baby.needs.satiety).toBeGreaterThan(85)
  // Care makes up the ten hours as well, but only a look calls in the co-parent, so the
  // co-parent's attachment stays at 20.
  expect(fed.baby.attachment).toEqual({ user: 21, coParent: 20 })
  expect((await care('feed')).baby.needs.satiety).toBe(100)
  // All three calls start in the same millisecond, and the key is made of actor, action and time.
  // The second hug therefore finds the receipt of the first and returns before anything is logged,
  // while the cleaning has a key of its own.
  const both = await phone.finish(
    Promise.all(
      ['hug', 'clean', 'hug'].map((action) =>
        rt.nursery.careForBaby({ babyId: baby.id, action, actorType: 'assistant' }),
      ),
    ),
  )
  expect(both.map(({ repeated }) => repeated)).toEqual([false, false, true])
  // Any actor type other than "character" counts as the user, and so does "assistant".
  expect(logged('CARE_GIVEN').pop()).toMatchObject({ actorType: 'user', actorId: 'local' })
  expect(both[1]!.baby).toMatchObject({ attachment: { user: 24 }, needs: { comfort: 100, hygiene: 100 } })
  await expect(care('scold')).rejects.toThrow('不支持的照顾动作')
})

test('a baby that was alone is well, and its other parent has been there', async () => {
  const { rt, phone, baby, look, logged } = await startWithBaby()
  await phone.advance(3 * DAY_MS)
  const { baby: later } = await look()
  expect(Math.min(...Object.values(later!.needs))).toBeGreaterThanOrEqual(30)
  const tended = logged('AUTO_CARE_GIVEN')
  // The set is as large as the list only if no local date occurs twice: automatic care is logged
  // at most once a day.
  expect(new Set(tended.map(({ localDate }) => localDate)).size).toBe(tended.length)
  // Three days bring a single entry, because the co-parent answers the first need of the first
  // automatic care in a visit and is logged at the time of that visit.
  expect(logged('CARE_GIVEN')).toMatchObject([
    { actorType: 'character', actorId: baby.coParentCharacterId, payload: { auto: true } },
  ])
  // No new stretch without care lies between the two looks, so there is nothing more for the
  // co-parent to do.
  await look()
  expect(logged('CARE_GIVEN')).toHaveLength(1)

  await phone.finish(rt.roles.createProfile())
  // With the role gone the baby still lives on, but nobody is left to help, so the count below
  // must stay at one.
  await phone.finish(rt.roles.deleteProfile(baby.coParentCharacterId))
  await phone.advance(3 * DAY_MS)
  await look()
  expect(logged('CARE_GIVEN')).toHaveLength(1)
})

test('the phone tells a milestone once, and what is done while it asks is not lost', async () => {
  const { rt, phone, baby, look, care, logged } = await startWithBaby()
  let allow = (_answer: { display: 'granted' }) => {}
  // The question stays open until the test calls allow, which leaves a gap between the news being
  // taken and the notice being sent. The look does not wait for the answer, or it would hang here.
  rt.notifications.checkNotificationPermission = () => new Promise((resolve) => (allow = resolve))
  const told: string[] = []
  rt.notifications.scheduleLocalNotification = async ({ title, body }) => {
    told.push(`${title}：${body}`)
    return true
  }
  // The looks fall on day 30 and day 61, one before and one after the smile that is due on day 60.
  for (const days of [30, 31]) {
    await phone.advance(days * DAY_MS)
    await look()
  }
  await care('feed')
  allow({ display: 'granted' })
  await phone.settle()
  // The milestone's key was put among the deliveries before permission was asked, so a further
  // look has no reason to tell it again.
  await look()
  // The feeding came while the question was open. It is still the last care in the log, because
  // the notice writes nothing back from the baby it was given.
  expect(logged('CARE_GIVEN').pop()).toMatchObject({ actorType: 'user', payload: { action: 'feed' } })
  expect(told).toEqual(['糯糯：成长时刻：第一次笑了'])
  // A milestone is dated to when it fell due, day 60, and not to the look on day 61 that found it.
  expect(logged('MILESTONE_REACHED')[0]!.occurredAt).toBe(baby.bornAt + 60 * DAY_MS)
})

test('a child that a backup brings into a browser is no baby again', async () => {
  const { rt, phone, look } = await startWithBaby()
  rt.records.db().babySystem.babies[0]!.stage = 'child'
  // The clock has to move so that the look has time to live through. At two hours of age the
  // calendar alone would still say newborn.
  await phone.advance(2 * HOUR_MS)
  expect((await look()).baby?.stage).toBe('child')
})

test('a year goes by on the calendar, whatever the clocks and the visitors do', async () => {
  const now = '2026-02-27T20:00:00+01:00'
  const { rt, phone, baby, look, logged } = await startWithBaby({ now, timeZone: 'Europe/Berlin' })
  const stages: string[] = []
  // A day is complete at 20:00 on Berlin's wall clock, the hour of birth. One minute before that
  // on 28 February the age is 0. On 29 March at 20:01 it is 30, although the lost hour means that
  // only 29 days, 23 hours and one minute have passed.
  for (const [visit, days] of [
    ['2026-02-28T19:59:00+01:00', 0],
    ['2026-03-28T20:01:00+01:00', 29],
    // In the night before, the clocks went forward.
    ['2026-03-29T20:01:00+02:00', 30],
    ['2026-04-28T20:01:00+02:00', 60],
    ['2026-07-28T20:01:00+02:00', 151],
    ['2026-10-24T20:01:00+02:00', 239],
    ['2026-10-25T19:59:00+01:00', 239],
    ['2026-10-25T20:01:00+01:00', 240],
    ['2027-02-27T19:59:00+01:00', 364],
    ['2027-02-27T20:01:00+01:00', 365],
  ] as const) {
    // The baby got its time zone at birth, so a later change of the world's setting must not shift
    // its days.
    rt.records.settings().worldSystem.timezone = 'America/New_York'
    // The clock takes a span and not a date, so each visit is turned into the distance from now.
    await phone.advance(Date.parse(visit) - phone.clock.now())
    const { baby: grown } = await look()
    expect(babyAgeDays(grown!, phone.clock.now()), visit).toBe(days)
    expect(Math.min(...Object.values(grown!.needs))).toBeGreaterThanOrEqual(30)
    stages.push(grown!.stage)
  }
  // A set keeps the order of first appearance, so this checks the order of the stages as well as
  // their names.
  expect([...new Set(stages)]).toEqual(['newborn', 'infant', 'toddler'])
  expect(rt.nursery.listBabies()[0]!.milestoneFlags).toEqual({ first_smile: true, rolls_over: true, first_word: true })

  const tended = logged('AUTO_CARE_GIVEN').map(({ localDate }) => localDate)
  // Local dates are written year first, so sorting them as text sorts them by time. The equality
  // rules out both doubles and entries out of order.
  expect(tended).toEqual([...new Set(tended)].sort())
  const episodes = logged('HEALTH_EPISODE_STARTED')
  // Chance decides whether any illness begins, so only the rule is checked that none does in the
  // first 30 days.
  expect(episodes.every(({ occurredAt }) => occurredAt - baby.bornAt >= 30 * DAY_MS)).toBe(true)
})

test('a baby falls ill and gets well, sooner when it is held', () => {
  const { baby } = createBaby({ coParentCharacterId: 'lin', name: '糯糯', origin: 'family', timezone: 'UTC', now: 0 })
  // A chance of 1 makes the illness certain, where the usual policy leaves it to luck.
  const policy = { sickChance: 1 }
  // Starting at day 31 leaves one day to simulate, and that day lies beyond the first 30, in which
  // no illness begins.
  const monthOld = { ...baby, lastSimulatedAt: 31 * DAY_MS }
  const ill = simulateBaby({ baby: monthOld, events: [], now: 32 * DAY_MS, policy })
  // Day 0 is 1 January 1970, so day 32 is 2 February.
  expect(ill.generatedEvents.at(-1)).toMatchObject({ type: 'HEALTH_EPISODE_STARTED', localDate: '1970-02-02' })
  expect(ill.baby.wellbeing).toEqual({ healthState: 'unwell', moodState: '不舒服' })

  // Each wait starts from the same sick baby and not from the wait before. The earlier events go
  // along because they hold the start of the episode.
  const wait = (hours: number) =>
    simulateBaby({ baby: ill.baby, events: ill.generatedEvents, now: 32 * DAY_MS + hours * HOUR_MS }).baby
  // Left alone, the illness ends after 48 hours, and one hour less is not enough.
  expect([wait(47), wait(48)].map(({ wellbeing }) => wellbeing.healthState)).toEqual(['unwell', 'healthy'])

  const at = 32 * DAY_MS + HOUR_MS
  // The hug must lie after the last simulated moment, day 32, because a run settles only what came
  // later.
  const hug = babyEvent(baby, { type: 'CARE_GIVEN', actorType: 'user', at, key: 'hug', payload: { action: 'hug' } })
  const held = simulateBaby({ baby: ill.baby, events: [...ill.generatedEvents, hug], now: at })
  // One hour with a hug does what otherwise takes 48, and the log names care as the reason.
  expect(held.generatedEvents).toMatchObject([{ type: 'HEALTH_EPISODE_RESOLVED', payload: { resolvedBy: 'care' } }])
})

test('a baby gets hungry, however often one looks', () => {
  const { baby } = createBaby({ coParentCharacterId: 'lin', name: '糯糯', origin: 'family', timezone: 'UTC', now: 0 })
  let seen = baby
  // This makes 25 short runs, from 0 to 12 hours in half-hour steps, to set against a single run
  // over the whole span.
  for (let at = 0; at <= 12 * HOUR_MS; at += HOUR_MS / 2) seen = simulateBaby({ baby: seen, events: [], now: at }).baby
  const { satiety } = simulateBaby({ baby, events: [], now: 12 * HOUR_MS }).baby.needs
  // With 0 digits the two may differ by less than 0.5, so rounding must not add up from run to
  // run.
  expect(seen.needs.satiety).toBeCloseTo(satiety, 0)
  expect(satiety).toBeLessThan(baby.needs.satiety - 10)
})

test('a clock that was set back does not stop a baby', async () => {
  const { rt, phone, care, look } = await startWithBaby()
  const stored: Baby = rt.records.db().babySystem.babies[0]!
  // This is what a clock set back by 300 days leaves behind: a baby simulated far into the future.
  // Without a correction no time would pass for it until then.
  rt.records.db().babySystem.babies = [{ ...stored, lastSimulatedAt: phone.clock.now() + 300 * DAY_MS }]
  // Stimulation starts at 60 and play brings it to 85, with no decay in between because the baby
  // is taken to have lived up to now.
  expect((await care('play')).baby.needs.stimulation).toBe(85)
  await phone.advance(5 * HOUR_MS)
  expect((await look()).baby!.needs.stimulation).toBeLessThan(82)
})

test('the tools are for the other parent alone, and only real moments enter the album', async () => {
  const { rt, use, care, logged, baby, phone } = await startWithBaby({ timeZone: 'Asia/Shanghai' })
  const { activeProfileId: stranger } = await phone.finish(rt.roles.createProfile())
  // Creating the role made it the active one, yet the tool goes by who raises the baby.
  await expect(use('get_baby_status', {}, stranger)).rejects.toThrow('not offered')
  const context = { roleId: baby.coParentCharacterId, conversationId: '' }
  const asking = [{ role: 'user' as const, content: '糯糯睡了吗' }]
  expect(await phone.finish(rt.toolList.toolNamesForTurn(asking, context))).toContain('get_baby_status')
  const told = rt.toolList.listLocalTools(context).find(({ name }) => name === 'get_baby_status')
  expect(told?.description).toContain('你们的宝宝叫「糯糯」')
  await care('hug')
  const status = await use('get_baby_status')
  expect(status.baby).toMatchObject({ name: '糯糯', stage: 'newborn', daysInFamily: 0 })
  const lines = (events: Record<string, string>[]) => events.map(({ type, by, detail }) => [type, by, detail])
  // The hug comes first although the clock has hardly moved, because care is dated at least one
  // millisecond after the last simulated moment.
  expect(lines(status.recentEvents)).toEqual([
    ['CARE_GIVEN', '用户', 'hug'],
    ['BABY_CREATED', '用户', ''],
  ])
  expect(await use('care_for_baby', { action: 'feed' })).toMatchObject({
    repeated: false,
    baby: { needs: { satiety: 100 } },
  })
  expect(logged('CARE_GIVEN').pop()).toMatchObject({ actorType: 'character', actorId: baby.coParentCharacterId })

  const eventId = status.recentEvents[0].id
  await expect(use('record_baby_moment', { eventId, note: '调情' })).rejects.toThrow('不适合写进宝宝的成长册')
  await expect(use('record_baby_moment', { eventId: 'dreamt' })).rejects.toThrow('只能记录真实发生过的事')
  // 21 notes go in and 20 come back: the newest, number 20, leads the list and number 0 has
  // dropped out.
  for (let at = 0; at < 21; at += 1) {
    // One millisecond between the notes gives each its own time, so it is clear which is the
    // newest.
    await phone.advance(1)
    await use('record_baby_moment', {
      eventId: at % 2 ? eventId : `baby:${baby.id}:created`,
      note: ` 第${at}次自己上床睡觉 `,
    })
  }
  const { moments, milestoneFlags } = await use('read_baby_memories')
  expect([moments.length, moments[0].note, milestoneFlags]).toEqual([20, '第20次自己上床睡觉', []])

  await phone.advance(30 * DAY_MS)
  await use('get_baby_status')
  await phone.advance(30 * DAY_MS)
  await use('care_for_baby', { action: 'feed' })
  const { recentEvents } = await use('get_baby_status')
  expect(lines(recentEvents)[0]).toEqual(['CARE_GIVEN', '你', 'feed'])
  // Twice 30 days lead just past day 60, so the smile is in the log. Nobody did it, hence "自动"
  // where the feeding has "你".
  expect(lines(recentEvents)).toContainEqual(['MILESTONE_REACHED', '自动', '成长时刻：第一次笑了'])
})
