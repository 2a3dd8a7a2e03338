import { expect, test } from 'vitest'
import { isGroupedWith, unreadBackLabel } from './chat-look-rules'

test.each([
  ['five minutes later', { mine: false, at: 1_300_000 }, true],
  ['a moment more', { mine: false, at: 1_300_001 }, false],
  ['with an earlier time', { mine: false, at: 999_999 }, false],
  ['from the other side', { mine: true, at: 1_000_001 }, false],
  ['that is no message', { mine: false, at: Number.NaN }, false],
])('a message and a row %s', (_, next, grouped) => {
  expect(isGroupedWith({ mine: false, at: 1_000_000 }, next)).toBe(grouped)
})

test('the way back counts up to 99', () => {
  expect([0, 1, 99, 100].map(unreadBackLabel)).toEqual(['', '1', '99', '99+'])
})
