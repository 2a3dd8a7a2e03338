import type { Clock } from '#src/platform/phone'

/** An error that stops the start: going on would put defaults in place of what is stored. */
export const storageError = (
  code: 'STORAGE_READ_TIMEOUT' | 'STORAGE_FILE_MISSING' | 'STORAGE_FILE_UNREADABLE',
  message: string,
) => Object.assign(new Error(message), { code })

export const withReadTimeout = <Value>(clock: Clock, read: Promise<Value>, ms: number, label: string): Promise<Value> =>
  new Promise((resolve, reject) => {
    const cancel = clock.after(ms, () => reject(storageError('STORAGE_READ_TIMEOUT', `读取本地存储超时（${label}）`)))
    read.then(resolve, reject).finally(cancel)
  })
