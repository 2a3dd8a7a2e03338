import type { Runtime } from '../runtime'

const SAVE_DEBOUNCE_MS = 50

export interface Saver {
  /** Settles with the write that carries this call's change. */
  save(): Promise<void>
  /** Writes what is pending at once; never rejects. */
  flush(): Promise<void>
  /** Whether something is not stored yet. */
  pending(): boolean
}

/**
 * Saves that come close together share one write, and writes never overlap. The text is made right
 * before it is written, so changes made during a slow write wait together for the next one.
 */
export const createDebouncedSaver = (rt: Pick<Runtime, 'phone'>, write: () => Promise<void>): Saver => {
  let changed = false
  let writing = false
  let callers: { resolve: () => void; reject: (error: unknown) => void }[] = []
  let cancelTimer: (() => void) | undefined
  let last: Promise<void> = Promise.resolve()

  const writeChanges = async (): Promise<void> => {
    if (!changed) return
    const batch = callers
    callers = []
    changed = false
    writing = true
    try {
      await write()
      for (const caller of batch) caller.resolve()
    } catch (error) {
      // The next save or flush tries again.
      changed = true
      for (const caller of batch) caller.reject(error)
    } finally {
      writing = false
    }
  }

  const flush = (): Promise<void> => {
    cancelTimer?.()
    cancelTimer = undefined
    last = last.then(writeChanges)
    return last
  }

  return {
    save() {
      changed = true
      cancelTimer ??= rt.phone.clock.after(SAVE_DEBOUNCE_MS, flush)
      return new Promise((resolve, reject) => callers.push({ resolve, reject }))
    },
    flush,
    pending: () => changed || writing,
  }
}
