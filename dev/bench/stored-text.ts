import type { Page } from 'playwright-core'

/** How long the records' text takes by itself, in milliseconds: the least that the app could need. */
export const timeStoredText = (page: Page): Promise<{ read: number; parse: number; make: number }> =>
  page.evaluate(async () => {
    const answered = (request: IDBRequest) =>
      new Promise((resolve) => {
        request.onsuccess = () => resolve(request.result)
      })
    const database = (await answered(indexedDB.open('vemo-preferences'))) as IDBDatabase
    const start = performance.now()
    const text = await answered(database.transaction('texts').objectStore('texts').get('morvik-agent-db-v1'))
    const read = performance.now()
    const record = JSON.parse(text as string)
    const parsed = performance.now()
    JSON.stringify(record)
    return { read: read - start, parse: parsed - read, make: performance.now() - parsed }
  })
