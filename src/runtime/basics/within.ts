import type { Clock } from '#src/platform/phone'

/** What the work comes to, or "late" when it takes longer. */
export const within = <Value>(clock: Clock, ms: number, work: Promise<Value>): Promise<Value | 'late'> => {
  let cancel = () => {}
  const late = new Promise<'late'>((resolve) => {
    cancel = clock.after(ms, () => resolve('late'))
  })
  return Promise.race([work, late]).finally(cancel)
}

export const pause = (clock: Clock, ms: number): Promise<void> => new Promise((resolve) => clock.after(ms, resolve))
