import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { runAnimations } from './run-animations'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const cancelled = vi.fn()
/** Its animation takes so long. */
const element = (ms: number) =>
  ({
    animate: () => ({ cancel: cancelled, finished: new Promise((resolve) => setTimeout(resolve, ms)) }),
  }) as unknown as Element
const stiff = {} as Element

test.each([
  ['finished', [element(200), element(300)], {}, 300],
  ['timeout', [element(200), element(2000)], {}, 800],
  ['unavailable', [element(200), stiff], {}, 0],
  ['reduced', [element(200)], { reduced: true }, 0],
])('animations always come to an end: %s', async (end, elements, options, ms) => {
  const ended = vi.fn()
  runAnimations(
    elements.map((one) => [one, [], {}]),
    options,
  ).finished.then(ended)
  if (ms) {
    await vi.advanceTimersByTimeAsync(ms - 1)
    expect(ended).not.toHaveBeenCalled()
  }
  await vi.advanceTimersByTimeAsync(1)
  expect(ended).toHaveBeenCalledWith(end)
})

test('a cancelled run leaves none of its animations', async () => {
  const { finished, cancel } = runAnimations([[element(200), [], {}]])
  cancelled.mockClear()
  cancel()
  expect(await finished).toBe('cancelled')
  expect(cancelled).toHaveBeenCalledOnce()
})
