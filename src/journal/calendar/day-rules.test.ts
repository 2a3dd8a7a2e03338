import { expect, test } from 'vitest'
import type { CalendarEvent } from '#src/runtime/types'
import { coversDay, eventTimes, localMoment, monthAfter, monthGrid, nextHalfHour, timeOn } from './day-rules'

const at = (text: string) => localMoment(text.slice(0, 10), text.slice(11)).getTime()

test.each([
  ['2021-02', 28, '2021-02-01', '2021-02-28'],
  ['2026-03', 42, '2026-02-23', '2026-04-05'],
  ['2026-12', 35, '2026-11-30', '2027-01-03'],
])('%s shows whole weeks from Monday on', (month, cells, first, last) => {
  const days = monthGrid(month).map(({ date }) => date)
  expect([days.length, days[0], days.at(-1)]).toEqual([cells, first, last])
  expect(monthAfter(monthAfter(month, 1), -1)).toBe(month)
})

test('an appointment marks the days that it takes', () => {
  const days = (time: string, minutes: number) => {
    const { startAt, endAt } = eventTimes('2026-05-16', time, minutes)
    const event = { startAt: Date.parse(startAt), endAt: Date.parse(endAt) }
    return [15, 16, 17].filter((day) => coversDay(event, `2026-05-${day}`))
  }
  expect([days('22:00', 120), days('23:00', 120), days('15:00', 1440)]).toEqual([[16], [16, 17], [16]])
})

test.each([
  ['2026-05-16 20:00', '2026-05-17 08:00', '20:00, 到 08:00'],
  ['2026-05-16 20:00', '2026-05-18 00:00', '20:00, 全天'],
  ['2026-05-16 09:00', '2026-05-18 17:30', '09:00, 全天, 到 17:30'],
])('from %s to %s each day tells what is its own', (start, end, told) => {
  const event = { startAt: at(start), endAt: at(end), allDay: false } as CalendarEvent
  const days = ['2026-05-16', '2026-05-17', '2026-05-18'].filter((day) => coversDay(event, day))
  expect(days.map((day) => timeOn(event, day)).join(', ')).toBe(told)
})

test.each([
  ['2026-05-16 10:29:59', '2026-05-16 10:30'],
  ['2026-05-16 10:30', '2026-05-16 11:00'],
  ['2026-05-31 23:45', '2026-06-01 00:00'],
])('at %s the next half hour is %s', (now, next) => expect(nextHalfHour(at(now))).toBe(at(next)))
