import type { Clock } from './phone'

/** Runs the task again and again for the life of the page, first when that time has passed. */
export const every = (clock: Clock, ms: number, task: () => unknown): void =>
  void clock.after(ms, () => {
    every(clock, ms, task)
    task()
  })
