/** Runs the tasks of one key one after another, whatever becomes of each. */
export type Queue = <Result>(key: string, task: () => Promise<Result>) => Promise<Result>

export const createQueue = (): Queue => {
  const last = new Map<string, Promise<unknown>>()
  return (key, task) => {
    const result = (last.get(key) ?? Promise.resolve()).then(task)
    const forget = () => last.get(key) === settled && last.delete(key)
    const settled: Promise<unknown> = result.then(forget, forget)
    last.set(key, settled)
    return result
  }
}

/** Work that never runs twice at once: whoever asks meanwhile gets the outcome of the run that is under way. */
export const createSharedRun = <Result>(work: () => Promise<Result>) => {
  let running: Promise<Result> | undefined
  return {
    run(): Promise<Result> {
      running ??= work().finally(() => {
        running = undefined
      })
      return running
    },
    underWay: () => running,
  }
}
