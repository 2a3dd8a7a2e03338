import { expect, test } from 'vitest'
import { formatClock, formatDateTime, toLocalDate } from './dates'

test('a day begins at midnight where the device is', () => {
  expect(toLocalDate(new Date('2025-11-12T16:00:01Z'))).toBe('2025-11-13')
  expect(toLocalDate(new Date('2025-11-12T15:59:59Z'))).toBe('2025-11-12')
})

test('the clock has 24 hours and two digits for each part', () => {
  expect(formatClock(Date.parse('2025-11-12T01:05:00Z'))).toBe('09:05')
  expect(formatClock(Date.parse('2025-11-12T16:00:00Z'))).toBe('00:00')
  expect(formatClock(0)).toBe('')
})

test('a date names its year only when that is another one', () => {
  const thisYear = new Date().getFullYear()
  expect(formatDateTime(new Date(thisYear, 0, 2, 0, 5).getTime())).toBe('01月02日 00:05')
  expect(formatDateTime(new Date(2020, 11, 31, 23, 5).getTime())).toBe('2020年12月31日 23:05')
  expect(formatDateTime(null)).toBe('')
})
