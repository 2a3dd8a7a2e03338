import { expect, test } from 'vitest'
import { completesBack, firstStep } from './edge-swipe-rules'

test.each([
  [5, 11, 'refuse'],
  [-9, 0, 'refuse'],
  [12, 2, 'wait'],
  [15, 2, 'engage'],
  [15, 12, 'engage'],
])('%i px right and %i px down: %s', (dx, dy, step) => {
  expect(firstStep(dx, dy)).toBe(step)
})

test('a third of the way or a flick completes the way back', () => {
  expect([completesBack(0.3, 0.1), completesBack(0.33, 0), completesBack(0.05, 0.5)]).toEqual([false, true, true])
})
