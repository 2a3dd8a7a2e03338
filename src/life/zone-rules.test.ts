/*
 * Checks the date arithmetic and the conversion between zone clocks and instants, above all on
 * days when the clocks change. The table runs each zone through zonedInstant, localDateInZone and
 * boundsOfDate together, so that the three must agree with each other.
 */
import { expect, test } from 'vitest'
import { addDays, boundsOfDate, isWeekend, localDateInZone, minuteOfDayInZone, zonedInstant } from './zone-rules'

const HOUR = 3_600_000

test('dates are counted without any zone', () => {
  expect(addDays('2024-02-28', 1)).toBe('2024-02-29')
  expect(addDays('2026-01-01', -1)).toBe('2025-12-31')
  expect(['2026-01-02', '2026-01-03', '2026-01-04', '2026-01-05'].map(isWeekend)).toEqual([false, true, true, false])
  // Month and day need two digits; a loose date throws instead of being guessed at.
  expect(() => addDays('2026-1-5', 1)).toThrow('世界日程日期无效')
})

// Minute 150 is 02:30. In New York on 2026-03-08 the clocks jump from 02:00 to 03:00, so the
// answer is 03:00 there, which is 07:00Z.
test.each([
  ['Asia/Shanghai', '2026-03-08', 150, '2026-03-07T18:30Z', 24],
  // The clocks go forward: half past two does not exist.
  ['America/New_York', '2026-03-08', 150, '2026-03-08T07:00Z', 23],
  ['America/New_York', '2026-11-01', 150, '2026-11-01T07:30Z', 25],
  ['Europe/Berlin', '2026-10-25', 30, '2026-10-24T22:30Z', 25],
  // Here the day itself begins with the gap.
  ['America/Santiago', '2026-09-06', 0, '2026-09-06T04:00Z', 23],
  ['Asia/Kolkata', '2026-01-05', 0, '2026-01-04T18:30Z', 24],
])('%s on %s: minute %i is at %s, and the day has %i hours', (zone, date, minute, instant, hours) => {
  const at = zonedInstant(date, minute, zone)
  expect(new Date(at).toISOString()).toBe(new Date(instant).toISOString())
  expect(localDateInZone(at, zone)).toBe(date)
  const { start, end } = boundsOfDate(date, zone)
  expect(end - start).toBe(hours * HOUR)
  expect(end).toBe(zonedInstant(addDays(date, 1), 0, zone))
  // The start belongs to the date and the end already to the next one, so neighbouring days
  // neither overlap nor leave a gap.
  expect([start - 1, start, end - 1, end].map((edge) => localDateInZone(edge, zone))).toEqual([
    addDays(date, -1),
    date,
    date,
    addDays(date, 1),
  ])
})

test('midnight is minute 0, seconds are fractions', () => {
  // 16:00 UTC is midnight in Shanghai, which must give 0 and not 1440.
  expect(minuteOfDayInZone(Date.UTC(2026, 0, 4, 16), 'Asia/Shanghai')).toBe(0)
  expect(minuteOfDayInZone(Date.UTC(2026, 0, 5, 15, 59, 30), 'Asia/Shanghai')).toBe(1439.5)
})
