import { expect, test } from 'vitest'
import { startWithRoles } from '#dev/phone/apps/test-roles'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'

const [SHANGHAI, LONDON, TOKYO] = ['Asia/Shanghai', 'Europe/London', 'Asia/Tokyo']

test.each([
  ['a journey is followed', SHANGHAI, SHANGHAI, LONDON],
  ['a zone that was typed stays', TOKYO, SHANGHAI, TOKYO],
  ['nobody knows whether an old one was typed', SHANGHAI, undefined, SHANGHAI],
])('%s, at a start and on a return', async (_, timezone, phoneZone, expected) => {
  const { rt, phone } = await startWithRoles({
    timeZone: LONDON,
    settings: { worldSystem: { timezone }, phoneZone },
  })
  const zone = () => rt.records.settings().worldSystem.timezone
  expect(zone()).toBe(expected)

  phone.answers.timeZone = SHANGHAI
  phone.hide()
  phone.show()
  expect(zone()).toBe(expected === LONDON ? SHANGHAI : expected)
  await phone.settle()
  expect(rt.records.settings().phoneZone).toBe(SHANGHAI)
})

test('an app that nobody has used stays blank', async () => {
  const { rt, phone } = createTestRuntime({ platform: 'android' })
  await phone.finish(rt.startUp.ready())
  await phone.advance(1000)
  expect(rt.records.isBlank()).toBe(true)
})

test('who talks every day keeps the streak on flights over eight zones, and the roles live by the new hours', async () => {
  const { rt, phone, chat } = await startWithRoles({
    platform: 'android',
    settings: { worldSystem: { enabled: true, startedAt: 1, chatSparkEnabled: true } },
  })
  let now = 0
  // Everything else that looks at the clock would make the days long.
  phone.clock.now = () => now
  const talkAt = async (...times: string[]) => {
    for (const time of times) {
      now = Date.parse(time)
      phone.hide()
      phone.show()
      await chat('lin')
      await phone.finish(rt.worldDays.runWorldSchedule({ forceToday: true, notify: false }))
    }
  }
  await talkAt('2026-03-04T22:00+08:00', '2026-03-05T08:30+08:00')
  phone.answers.timeZone = LONDON
  now = Date.parse('2026-03-05T14:00Z')
  phone.hide()
  phone.show()
  await phone.finish(rt.worldDays.runWorldSchedule())
  const [night] = rt.worldDays.timelineOf()!.entries
  expect([night?.title, night?.startAt]).toEqual(['睡眠', Date.parse('2026-03-05T00:00Z')])

  await talkAt('2026-03-05T15:00Z', '2026-03-06T17:00Z', '2026-03-07T15:00Z', '2026-03-08T17:00Z')
  expect(rt.chatSparks.getChatSparkStatus('lin')).toMatchObject({ currentStreak: 5, longestStreak: 5 })
  phone.answers.timeZone = SHANGHAI
  await talkAt('2026-03-09T20:00+08:00')
  expect(rt.chatSparks.getChatSparkStatus('lin').currentStreak).toBe(6)
})
