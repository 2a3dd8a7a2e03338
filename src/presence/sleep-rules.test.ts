import { expect, test } from 'vitest'
import { inQuietHours, isPossessAsleep, pastSleepWindow } from './sleep-rules'

const at = (day: number, hours: number, minutes = 0) => new Date(2026, 2, day, hours, minutes).getTime()
const sleep = (start: string, end: string, napUntil = 0, scheduleEnabled = true) => ({
  possessSleep: { scheduleEnabled, start, end, napUntil },
})

test.each([
  ['before midnight', sleep('23:00', '08:00'), at(3, 23, 30), at(4, 8)],
  ['in the last minute', sleep('23:00', '08:00'), at(3, 7, 59), at(3, 8)],
  ['at its end', sleep('23:00', '08:00'), at(3, 8), at(3, 8)],
  ['by day', sleep('09:00', '17:00'), at(3, 12), at(3, 17)],
  ['start equal to end', sleep('09:00', '09:00'), at(3, 9), at(3, 9)],
  ['switched off', sleep('23:00', '08:00', 0, false), at(3, 3), at(3, 3)],
  ['a nap alone', sleep('23:00', '08:00', at(3, 14), false), at(3, 13), at(3, 14)],
  ['a nap that ends in the window', sleep('23:00', '08:00', at(3, 7, 30)), at(3, 3), at(3, 8)],
  ['times left empty', sleep('', ''), at(3, 3), at(3, 8)],
])('the next waking moment: %s', (_, settings, now, awake) => {
  expect(pastSleepWindow(settings, now)).toBe(awake)
  expect([isPossessAsleep(settings, now), inQuietHours(settings, now)]).toEqual([awake > now, awake > now])
})

test('a time without minutes is that hour for the app, and midnight for the scheduler', () => {
  const settings = sleep('23:00', '8')
  expect([isPossessAsleep(settings, at(3, 3)), inQuietHours(settings, at(3, 3))]).toEqual([true, false])
})
