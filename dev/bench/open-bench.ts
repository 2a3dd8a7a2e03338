import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { findBrowser } from '../browser'
import type { Bench } from './measure'
import { makeRecords } from './records'

/** Runs in the page. */
const storeTexts = async (address: string) => {
  const texts: Record<string, string> = await (await fetch(address)).json()
  const opening = indexedDB.open('vemo-preferences')
  await new Promise((resolve) => {
    opening.onupgradeneeded = () => opening.result.createObjectStore('texts')
    opening.onsuccess = resolve
  })
  const change = opening.result.transaction('texts', 'readwrite')
  for (const [key, text] of Object.entries(texts)) change.objectStore('texts').put(text, key)
  await new Promise((resolve) => {
    change.oncomplete = resolve
  })
  opening.result.close()
}

/** Runs in the page: Playwright's own way of waiting would keep it busier. */
const bootScreenGone = () =>
  new Promise<void>((resolve) => {
    const look = () => (document.getElementById('vemo-boot') ? setTimeout(look, 20) : resolve())
    look()
  })

/** A browser whose storage lies on the disk, as on a phone, and holds the records. */
export const openBench = async (pageUrl: string): Promise<Bench & { close(): Promise<void> }> => {
  const folder = mkdtempSync(join(tmpdir(), 'vemo-bench-'))
  const context = await chromium.launchPersistentContext(folder, {
    executablePath: findBrowser(),
    viewport: { width: 390, height: 844 },
  })
  await context.route('**/beside', (route) => route.fulfill({ contentType: 'text/html', body: '' }))
  const beside = async () => {
    const page = await context.newPage()
    await page.goto(`${pageUrl}beside`)
    return page
  }

  const seeding = await beside()
  const texts = JSON.stringify(makeRecords(100_000))
  await context.route('**/records.json', (route) => route.fulfill({ contentType: 'application/json', body: texts }))
  await seeding.evaluate(storeTexts, `${pageUrl}records.json`)
  await seeding.close()

  return {
    beside,
    start: async (page) => {
      await page.goto(pageUrl)
      await page.evaluate(bootScreenGone)
    },
    close: async () => {
      await context.close()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
