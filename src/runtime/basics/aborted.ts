const abortReason = (signal: AbortSignal): unknown => signal.reason ?? new DOMException('已停止', 'AbortError')

export const throwIfAborted = (signal?: AbortSignal): void => {
  if (signal?.aborted) throw abortReason(signal)
}

/** Rejects as soon as the signal says so: the phone's own HTTP stack can't be stopped, nor can an old web view's. */
export const orAborted = <T>(signal: AbortSignal | undefined, work: Promise<T>): Promise<T> => {
  if (!signal) return work
  return new Promise((resolve, reject) => {
    const stop = () => reject(abortReason(signal))
    if (signal.aborted) stop()
    signal.addEventListener('abort', stop)
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', stop))
  })
}
