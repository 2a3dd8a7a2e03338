import { vi } from 'vitest'

/** For what a practice server does in its own time. The limit is for a test that hangs, not for a busy computer. */
export const eventually = <T>(check: () => T | Promise<T>): Promise<T> =>
  vi.waitFor(check, { timeout: 20_000, interval: 10 })
