/*
 * Runs the daily schedule inside a test phone whose clock the tests move, over hours, weeks or a
 * whole year. startLife stores the roles, switches the world on and lets a first run finish at
 * noon on 5 January 2026. The tests then pass time, run the schedule and read which dates each
 * role has. They cover missed days, notices, failing roles, switching off and settings that cannot
 * be saved.
 */
import { expect, test, vi } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { passUntil } from '#dev/phone/test-clock'
import type { ChatMessage } from '#src/agent/types'
import type { PlatformName } from '#src/platform/types'
import { SETTINGS_STORE_KEY } from '#src/runtime/records/records'
import type { WorldProfile } from '../types'
import { normalizeWorldState } from '../world-rules'
import { datesFrom, localDateInZone } from '../zone-rules'
import { reflectionBegun } from './reflection-rules'

const HOUR = 3_600_000
const DAY = 24 * HOUR
const SHANGHAI = 'Asia/Shanghai'

interface Options {
  now?: string
  platform?: PlatformName
  profiles?: Record<string, Partial<WorldProfile>>
}

const startLife = async ({
  now = '2026-01-05T12:00+08:00',
  platform = 'web',
  profiles = { lin: {}, su: {} },
}: Options = {}) => {
  const stored = Object.entries(profiles).map(([id, worldProfile]) => ({
    id,
    character: { name: id, worldProfile },
    createdAt: 1,
  }))
  const { rt, phone } = createTestRuntime({
    platform,
    now,
    timeZone: SHANGHAI,
    stored: { [SETTINGS_STORE_KEY]: { profiles: stored, proactive: { momentsMode: 'off' } } },
  })
  // What else looks at the clock every minute would make a year long.
  rt.joins.delayedJobs = []
  await passUntil(phone, rt.startUp.ready())
  let saves = 0
  // Replaces the saving of records by a counter, so that a test can tell whether a run wanted to
  // save anything.
  rt.records.persistDb = async () => {
    saves += 1
  }
  // The settings are in place before the first run, so each test begins with the world switched on
  // and no run pending.
  await passUntil(phone, rt.worldDays.saveWorldSettings({ enabled: true, timezone: SHANGHAI }))
  await passUntil(phone, rt.worldDays.runWorldSchedule())
  return {
    rt,
    phone,
    saves: () => saves,
    state: () => rt.records.db().worldSystem,
    datesOf: (roleId: string) =>
      rt.records
        .db()
        .worldSystem.timelines.filter(({ characterId }) => characterId === roleId)
        .map(({ localDate }) => localDate),
    run: (options?: Parameters<typeof rt.worldDays.runWorldSchedule>[0]) =>
      passUntil(phone, rt.worldDays.runWorldSchedule(options)),
    // Opens the app for a second and puts it away again, as a short look at the phone.
    visit: async () => {
      phone.show()
      await phone.advance(1000)
      phone.hide()
    },
  }
}

test('a year with absences, a journey and the nights on which clocks change: no day is lost or made twice', async () => {
  const { rt, phone, state, datesOf, visit, run } = await startLife()
  // Away on day 10 alone, then for 30 days and for 90, so the gaps to fill are of very different
  // lengths.
  const isAway = (day: number) => day === 10 || (day > 40 && day <= 70) || (day > 150 && day <= 240)
  // The journey begins within the second absence and is noticed only on the first visit after it.
  // It lasts past 1 November, when New York sets its clocks back.
  const zoneOn = (day: number) => (day > 55 && day < 320 ? 'America/New_York' : SHANGHAI)
  for (let day = 1; day <= 365; day += 1) {
    await phone.advance(DAY)
    if (isAway(day)) continue
    const timezone = zoneOn(day)
    if (rt.records.settings().worldSystem.timezone !== timezone) {
      // Not awaited on purpose of the test: the visit that follows meets a change of settings
      // still under way.
      void rt.worldDays.saveWorldSettings({ timezone })
    }
    await visit()
    // Now and then somebody opens the life room, which wants today at once.
    if (day % 30 === 15) void rt.worldDays.runWorldSchedule({ forceToday: true, notify: false })
  }
  await run()

  // The clock stands at noon 365 days after the start, so the last finished day is 4 January 2027.
  const yesterday = localDateInZone(phone.clock.now() - DAY, SHANGHAI)
  const year = datesFrom('2026-01-05', yesterday)
  expect(year.length).toBe(365)
  // Comparing the whole list proves three things at once: no gap, no date twice, and the right
  // order.
  expect(datesOf('lin').filter((date) => date <= yesterday)).toEqual(year)
  expect(datesOf('su')).toEqual(datesOf('lin'))
  const made = state().events.filter(({ type }) => type === 'DAILY_TIMELINE_GENERATED')
  // A role and a date together name a day, so a day generated twice would make the set smaller
  // than the list.
  expect(new Set(made.map(({ characterId, localDate }) => characterId + localDate)).size).toBe(made.length)
  expect(made.length).toBe(state().timelines.length)
  // The comparison of dates binds more tightly than the outer equality: a day is final exactly
  // when it lies before today.
  expect(state().timelines.every(({ localDate, status }) => (status === 'final') === localDate <= yesterday)).toBe(true)
})

test('today is made in the evening, and told of once', async () => {
  const { rt, phone, datesOf, saves, run } = await startLife({ platform: 'ios' })
  phone.native.setPermission('notifications', 'granted')
  expect(datesOf('lin')).toEqual([])
  // It is 23:00 now and too early; half an hour later the day is made.
  await phone.advance(11 * HOUR)
  await run()
  expect(datesOf('lin')).toEqual([])
  await phone.advance(HOUR / 2)
  await run()
  expect(datesOf('lin')).toEqual(['2026-01-05'])
  await phone.advance(HOUR / 4)
  const before = saves()
  // A run with nothing to do reports both roles as unchanged and saves nothing.
  expect(await run()).toMatchObject({
    changed: false,
    results: [{ operation: 'unchanged' }, { operation: 'unchanged' }],
  })
  expect(saves()).toBe(before)
  // One notice names both roles, and the second run has not added another.
  expect(phone.native.tray.all().map(({ content }) => [content.title, content.body])).toEqual([
    ['角色生活已归档', 'lin、su的今天已整理好'],
  ])

  await passUntil(phone, rt.roles.deleteProfile('su'))
  // Searches the whole stored state as text, so a remnant in any list or id would be found.
  expect(JSON.stringify(rt.records.db().worldSystem)).not.toMatch(/"su"|:su:/)
})

test('runs that meet share one notice; a wrong clock and days without a date leave no gap', async () => {
  const { rt, phone, datesOf, run, state } = await startLife({ platform: 'ios' })
  phone.native.setPermission('notifications', 'granted')
  // A stored date with month 13 must neither stop the catching up nor count as a day.
  state().timelines = [{ characterId: 'lin', localDate: '2026-13-45', status: 'final', entries: [] } as never]
  // 23:36 on 8 January, past the hour at which today is made.
  await phone.advance(3 * DAY + 11.6 * HOUR)
  await passUntil(phone, Promise.all([rt.worldDays.runWorldSchedule(), rt.worldDays.runWorldSchedule()]))
  expect(phone.native.tray.all().map(({ content }) => content.body)).toEqual(['lin、su的今天已整理好'])

  const { clock } = phone
  const { now } = clock
  // For one run the clock is 30 days ahead, which leaves days in the future once it is right
  // again.
  clock.now = () => now() + 30 * DAY
  await run({ forceToday: true })
  clock.now = now
  await phone.advance(DAY)
  await run()
  // The day of the real date is found, not the later one that the wrong clock made.
  const today = rt.worldDays.timelineOf({ characterId: 'lin' })!
  expect(today).toMatchObject({ localDate: '2026-01-09', status: 'generated' })
  await phone.advance(20 * DAY)
  await run()
  await run()
  const past = datesFrom('2026-01-05', '2026-01-28')
  // Dates after 28 January are left aside, since some of them may stem from the wrong clock.
  expect(datesOf('su').filter((date) => date <= '2026-01-28')).toEqual(past)
})

test('the days that no longer fit leave what was written about them, and go with their role', async () => {
  const { rt, phone, state, run } = await startLife()
  await run({ forceToday: true })
  const today = state().timelines
  // A full store: 365 dates for each of two roles, each with a text that names its role and date.
  state().timelines = datesFrom('2025-01-06', '2026-01-05').flatMap((localDate) =>
    today.map((day) => {
      const text = `${day.characterId} ${localDate}`
      return { ...day, localDate, reflection: { ...reflectionBegun(1, text), status: 'ready' as const } }
    }),
  )
  await phone.advance(2 * DAY)
  await run()
  // The finished 6 January came in, so the oldest date had to go, and the number stays at 730.
  expect(state().timelines).toHaveLength(730)
  const wordsOf = (localDate: string) => rt.worldDays.wordsLeftOf({ characterId: 'su', localDate })
  // The text of the date that went is kept apart. The next date is still stored as a day, so
  // nothing is left over for it.
  expect(['2025-01-06', '2025-01-07'].map(wordsOf)).toEqual(['su 2025-01-06', ''])
  expect(normalizeWorldState(state()).writtenDays).toEqual(state().writtenDays)

  for (const role of ['lin', 'su']) rt.worldDays.forgetRole(role)
  // The field itself is gone, not just emptied.
  expect(state()).not.toHaveProperty('writtenDays')
})

test('a role whose day fails holds up nobody', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { rt, phone, datesOf, run } = await startLife()
  // Nanoseconds, as a converted file may have them.
  const fields = { id: 'm', conversationId: 'c', characterId: 'lin', role: 'user', content: '早', createdAt: 1.7e18 }
  rt.messages.append(fields as ChatMessage)
  // The time is far beyond what a Date can hold. The run reports the failure, but only after the
  // other role has its day.
  await expect(run({ forceToday: true })).rejects.toThrow('Invalid time value')
  expect([datesOf('lin'), datesOf('su')]).toEqual([[], ['2026-01-05']])
  expect(warn).toHaveBeenCalled()
  await passUntil(phone, rt.roles.switchProfile('su'))
  // With the other role active the same run no longer rejects, although the bad message is still
  // there.
  await run({ forceToday: true })

  // Afterwards it gets the days that it has missed.
  rt.messages.remove(({ id }) => id === 'm')
  await phone.advance(DAY)
  await run({ forceToday: true })
  // With the message gone, the day that failed is made along with today.
  expect(datesOf('lin')).toEqual(['2026-01-05', '2026-01-06'])
})

test('on Android a dormant role lives while the town lets such roles in, also when nobody has opened the town', async () => {
  const { rt, phone, datesOf, run } = await startLife({ platform: 'android' })
  rt.roles.patchCharacter('su', { dormant: true })
  await run({ forceToday: true })
  // Even a forced run makes no day for a dormant role.
  expect(datesOf('su')).toEqual([])
  await passUntil(phone, (await rt.town.changes()).citySetAllowDormant(true))
  await run({ forceToday: true })
  expect(datesOf('su')).toEqual(['2026-01-05'])
})

test('nothing is made of the days while the world was off, or before a role was there', async () => {
  const { rt, phone, datesOf, run } = await startLife()
  await run({ forceToday: true })
  await passUntil(phone, rt.worldDays.saveWorldSettings({ enabled: false }))
  await phone.advance(5 * DAY)
  // While the world is off, a run returns at once with no results.
  expect(await run()).toEqual({ enabled: false, changed: false, results: [] })
  await passUntil(phone, rt.worldDays.saveWorldSettings({ enabled: true }))
  await phone.advance(2 * DAY)
  const { activeProfileId } = await passUntil(phone, rt.roles.createProfile())
  await phone.advance(DAY)
  await run()
  // The 6th to the 9th passed while the world was off and stay empty. The 10th, on which it was
  // switched on again, is made; the 13th is today and waits for the evening.
  expect(datesOf('lin')).toEqual(['2026-01-05', '2026-01-10', '2026-01-11', '2026-01-12'])
  // The role was created on the 12th and gets no day before that.
  expect(datesOf(activeProfileId)).toEqual(['2026-01-12'])
})

test('settings that could not be saved do not hold', async () => {
  const { rt, phone } = await startLife({ platform: 'android' })
  // Set only after startLife, whose own saving of the settings has to succeed.
  phone.native.fail({ method: 'writeFile', how: 'reject', error: { message: '空间不足' } })
  await expect(passUntil(phone, rt.worldDays.saveWorldSettings({ enabled: false }))).rejects.toThrow('空间不足')
  // The failed change is taken back, and the settings read as they did before.
  expect(rt.worldDays.getWorldSettings()).toMatchObject({ enabled: true, timezone: SHANGHAI })
})
