import type { Page } from 'playwright-core'
import type { Bench } from './measure'

/** For how many milliseconds the task keeps the page's main thread busy. */
export const busyTime = async (page: Page, task: () => Promise<unknown>): Promise<number> => {
  const session = await page.context().newCDPSession(page)
  // The thread's own time: what else runs on this computer does not count.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  const total = async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN) * 1000
  }
  const before = await total()
  await task()
  const after = await total()
  await session.detach()
  return after - before
}

/** Runs in the page. */
const readRecord = async () => {
  const answer = (request: IDBRequest) =>
    new Promise((resolve) => {
      request.onsuccess = () => resolve(request.result)
    })
  const database = (await answer(indexedDB.open('vemo-preferences'))) as IDBDatabase
  const text = await answer(database.transaction('texts').objectStore('texts').get('whole morvik-agent-db-v1'))
  Object.assign(window, { record: JSON.parse(text as string) })
}

/** What the text of the records costs by itself, without an app around it. */
export const textCost = async (bench: Bench) => {
  const page = await bench.beside()
  const readAndParse = await busyTime(page, () => page.evaluate(readRecord))
  const make = await busyTime(page, () => page.evaluate('JSON.stringify(record).length'))
  await page.close()
  return { readAndParse, make }
}

interface TraceEvent {
  name: string
  pid: number
  tid: number
  /** The thread's own time, in microseconds. */
  tdur?: number
  args: { name?: string }
}

/** How long the tasks of the page's main thread took meanwhile, the longest first, in milliseconds. */
export const taskTimes = async (page: Page, task: () => Promise<unknown>): Promise<number[]> => {
  const session = await page.context().newCDPSession(page)
  const events: TraceEvent[] = []
  session.on('Tracing.dataCollected', ({ value }) => events.push(...(value as unknown as TraceEvent[])))
  const complete = new Promise((resolve) => session.once('Tracing.tracingComplete', resolve))
  await session.send('Tracing.start', {
    traceConfig: { includedCategories: ['disabled-by-default-devtools.timeline'], excludedCategories: ['*'] },
  })
  await task()
  await session.send('Tracing.end')
  await complete
  await session.detach()
  const threads = events.filter(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain')
  const isOnMain = ({ pid, tid }: TraceEvent) => threads.some((thread) => thread.pid === pid && thread.tid === tid)
  return events
    .flatMap((event) => (event.name === 'RunTask' && isOnMain(event) && event.tdur ? event.tdur / 1000 : []))
    .sort((a, b) => b - a)
}
