import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { type Plugin, preview } from 'vite'
import { findBrowser } from '#dev/browser'
import type { Bench } from './measure'
import { makeRecords } from './records'
import { saveData } from './steps'

type Texts = Record<string, string>

/** Runs in the page. The texts lie there twice: the app takes those under its own keys apart when it saves. */
export const storeOnWeb = async (address: string) => {
  const texts: Texts = await (await fetch(address)).json()
  const opening = indexedDB.open('vemo-preferences')
  await new Promise((resolve) => {
    opening.onupgradeneeded = () => opening.result.createObjectStore('texts')
    opening.onsuccess = resolve
  })
  const change = opening.result.transaction('texts', 'readwrite')
  for (const [key, text] of Object.entries(texts)) {
    change.objectStore('texts').put(text, key)
    change.objectStore('texts').put(text, `whole ${key}`)
  }
  await new Promise((resolve) => {
    change.oncomplete = resolve
  })
  opening.result.close()
}

/** Runs in the page. The app itself moves what it finds in the phone's preferences into files. */
const storeOnPhone = async (address: string) => {
  const texts: Texts = await (await fetch(address)).json()
  const { nativePromise } = (window as unknown as { Capacitor: { nativePromise(...call: unknown[]): Promise<void> } })
    .Capacitor
  for (const [key, value] of Object.entries(texts)) await nativePromise('Preferences', 'set', { key, value })
}

/** Runs in the page: Playwright's own way of waiting would keep it busier. */
const bootScreenGone = async () => {
  for (let tries = 0; document.getElementById('vemo-boot'); tries++) {
    if (tries > 3000) throw new Error(`The app did not start: ${document.getElementById('boot-status')?.textContent}`)
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
}

/** Served, not routed: with a route, every request of the app would take a slow way through Playwright. */
const benchPages: Plugin = {
  name: 'bench-pages',
  configurePreviewServer({ middlewares }) {
    middlewares.use('/records.json', (_request, response) => response.end(JSON.stringify(makeRecords(100_000))))
    middlewares.use('/few-records.json', (_request, response) => response.end(JSON.stringify(makeRecords(1000))))
    middlewares.use('/one-chat.json', (_request, response) => response.end(JSON.stringify(makeRecords(5000, 1))))
  },
}

/** The built page in a browser whose storage lies on the disk, as on a phone, and holds the records. */
export const openBench = async (): Promise<Bench & { close(): Promise<void> }> => {
  const server = await preview({ plugins: [benchPages], preview: { host: '127.0.0.1', port: 0 } })
  const pageUrl = server.resolvedUrls?.local[0] ?? ''
  const folder = mkdtempSync(join(tmpdir(), 'vemo-bench-'))
  const context = await chromium.launchPersistentContext(folder, {
    executablePath: findBrowser(),
    viewport: { width: 390, height: 844 },
  })
  const beside = async () => {
    const page = await context.newPage()
    await page.goto(`${pageUrl}beside`)
    return page
  }

  const seeding = await beside()
  await seeding.evaluate(storeOnWeb, `${pageUrl}records.json`)
  await context.addCookies([{ name: 'simulated-phone', value: 'bench', url: pageUrl }])
  await seeding.goto(pageUrl)
  await seeding.evaluate(bootScreenGone)
  await seeding.evaluate(saveData)
  await seeding.close()
  for (const [platform, records] of Object.entries({ android: 'records.json', ios: 'one-chat.json' })) {
    const phone = await context.newPage()
    await phone.goto(`${pageUrl}_phone/${platform}/beside`)
    await phone.evaluate(storeOnPhone, pageUrl + records)
    await phone.close()
  }

  return {
    beside,
    start: async (page, platform = 'web') => {
      await page.goto(platform === 'web' ? pageUrl : `${pageUrl}?phone=${platform}`)
      await page.evaluate(bootScreenGone)
    },
    close: async () => {
      await context.close()
      await server.close()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
