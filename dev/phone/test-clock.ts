import type { Clock } from '#src/platform/phone'

export interface TestClock extends Clock {
  /** Moves on, running what becomes due in its order and letting promises settle after each. */
  advance(ms: number): Promise<void>
}

/** Lets everything run that waits for no clock. */
export const settle = (): Promise<void> => new Promise((resolve) => setImmediate(resolve))

export const createTestClock = (start: number): TestClock => {
  let now = start
  let timers: { at: number; task: () => void }[] = []
  const nextUntil = (end: number) => timers.filter(({ at }) => at <= end).sort((a, b) => a.at - b.at)[0]
  return {
    now: () => now,
    after: (ms, task) => {
      const timer = { at: now + Math.max(0, ms), task }
      timers.push(timer)
      return () => {
        timers = timers.filter((other) => other !== timer)
      }
    },
    advance: async (ms) => {
      const end = now + ms
      await settle()
      for (let next = nextUntil(end); next; next = nextUntil(end)) {
        const due = next
        timers = timers.filter((other) => other !== due)
        now = due.at
        due.task()
        await settle()
      }
      now = end
    },
  }
}

/** Moves the clock on until the work is done; what waits for the network gets its time in between. */
export const passUntil = async <T>(clock: Pick<TestClock, 'advance'>, work: Promise<T>): Promise<T> => {
  let done = false
  work
    .catch(() => {})
    .finally(() => {
      done = true
    })
  while (!done) {
    await new Promise((resolve) => setTimeout(resolve, 20))
    await clock.advance(5000)
  }
  return work
}
