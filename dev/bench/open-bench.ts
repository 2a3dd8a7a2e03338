import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from 'playwright-core'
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

/** Runs before the app: marks the moment at which the home is on the screen and only the boot screen's waits follow. */
const markHome = () => {
  Object.defineProperty(window, '__vemoBootDone', {
    set: () => requestAnimationFrame(() => setTimeout(() => performance.mark('vemo-home'))),
  })
}

/** A browser whose storage lies on the disk, as on a phone, and holds the records. */
export const openBench = async (pageUrl: string): Promise<Bench & { close(): Promise<void> }> => {
  const folder = mkdtempSync(join(tmpdir(), 'vemo-bench-'))
  const context = await chromium.launchPersistentContext(folder, {
    executablePath: findBrowser(),
    viewport: { width: 390, height: 844 },
  })
  await context.addInitScript(markHome)
  await context.route('**/beside', (route) => route.fulfill({ contentType: 'text/html', body: '' }))
  const visit = async (url: string): Promise<Page> => {
    const page = await context.newPage()
    await page.goto(url)
    return page
  }

  const seeding = await visit(`${pageUrl}beside`)
  const texts = JSON.stringify(makeRecords(100_000))
  await context.route('**/records.json', (route) => route.fulfill({ contentType: 'application/json', body: texts }))
  await seeding.evaluate(storeTexts, `${pageUrl}records.json`)
  await seeding.close()

  return {
    beside: () => visit(`${pageUrl}beside`),
    open: async () => {
      const page = await visit(pageUrl)
      await page.locator('#vemo-boot').waitFor({ state: 'detached', timeout: 60_000 })
      return page
    },
    close: async () => {
      await context.close()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
