import { expect, test } from 'vitest'
import { shortCount } from './short-count-rules'
import { todayTargets } from './today/today-rules'

test.each([
  ['at two in the night', 2, 0, 0, '', ['home-mood', 'home-diary', 'home-imprint']],
  ['turned on a Monday', 5, 1, 0, '', ['home-world', 'home-diary', 'home-baby']],
  ['two are enough', 15, 0, 0, 'home-world-map', ['home-gomoku', 'home-baby']],
  ['filled up to three', 15, 0, 3, 'home-world-map', ['home-gomoku', 'home-baby', 'home-imprint']],
])('cards of the hour: %s', (_, hour, weekday, atLeast, missing, targets) => {
  expect(todayTargets({ hour, weekday }, atLeast, (id) => id !== missing)).toEqual(targets)
})

test('short counts', () => {
  const counts = [9999, 10_000, 12_345, 99_999, 123_456, 999_999, 1_234_567, 9_999_999, 12_345_678, -5, Number.NaN]
  expect(counts.map(shortCount).join(' ')).toBe('9999 10.0k 12.3k 100.0k 123k 1000k 1.2M 10.0M 12M 0 0')
})
