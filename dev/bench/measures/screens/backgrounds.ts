import type { Page } from 'playwright-core'
import { LONG_REPLY, longestTaskOfReply } from '../../long-reply'
import { busyTime, taskTimes } from '../../main-thread'
import type { Bench, Measure } from '../../measure'
import { press } from '../../steps'

/** Runs in the page: a photograph behind every page of the iPhone, with its tint. */
const putPictures = async () => {
  const picture = await (await fetch('pictures/harbour.jpg')).blob()
  const opening = indexedDB.open('vemo-theme-backgrounds')
  await new Promise((resolve) => {
    opening.onupgradeneeded = () => opening.result.createObjectStore('images')
    opening.onsuccess = resolve
  })
  const kinds = ['ear', 'touch', 'mine', 'chat']
  const change = opening.result.transaction('images', 'readwrite')
  for (const kind of kinds) change.objectStore('images').put(picture, `minimal:${kind}`)
  await new Promise((resolve) => {
    change.oncomplete = resolve
  })
  const minimal = Object.fromEntries(kinds.map((kind) => [kind, { hasImage: true, imageId: kind }]))
  localStorage.setItem('vemo_ios_theme_bg_v1', JSON.stringify({ minimal }))
  localStorage.setItem('vemo_ios_bg_tint_v1', JSON.stringify({ minimal: true }))
}

/** Runs in the page: a step in every frame, then the rest in which the ink settles. */
const scroll = async ([selector, step]: [string, number]) => {
  for (let frame = 0; frame < 90; frame++) {
    document.querySelector(selector)!.scrollBy(0, step)
    await new Promise(requestAnimationFrame)
  }
  await new Promise((resolve) => setTimeout(resolve, 700))
}

const WHERE = 'on an iPhone with backgrounds and ink'

const onPictures = (what: string, limit: number, measure: (page: Page) => Promise<number>): Measure => ({
  what: `${what}, ${WHERE}`,
  unit: 'ms',
  async run(bench: Bench) {
    const page = await bench.beside()
    await page.evaluate(putPictures)
    await bench.start(page, 'ios')
    // The app comes back to the chat that was open.
    await page.evaluate(press, '#btn-home')
    await page.waitForTimeout(3000)
    await page.waitForSelector('#home-ear [data-ios-ink]')
    const value = await measure(page)
    await page.evaluate(() => localStorage.removeItem('vemo_ios_theme_bg_v1'))
    await page.close()
    return { value, limit }
  },
})

const openChat = (page: Page) => page.evaluate(press, '#ios-recent-card')

const showRows = async (page: Page, rows: number) => {
  await openChat(page)
  for (let shown = 60; shown < rows; shown += 60) await page.evaluate(press, '#chat-load-earlier')
  await page.waitForTimeout(1500)
}

const longestWhileScrolling = async (page: Page, selector: string, step: number) =>
  (await taskTimes(page, () => page.evaluate(scroll, [selector, step] as [string, number])))[0] ?? 0

export const scrollHome = onPictures('the longest task while the home scrolls', 50, async (page) => {
  await page.evaluate(press, '[data-home-page=home-touch]')
  await page.waitForTimeout(600)
  return longestWhileScrolling(page, '#home-touch', 4)
})

export const scrollChat = onPictures('the longest task while a chat scrolls', 50, async (page) => {
  await showRows(page, 1200)
  await page.evaluate(() => document.querySelector('#chat')!.scrollTo(0, 1e7))
  return longestWhileScrolling(page, '#chat', -40)
})

export const openChatOnPicture = onPictures('opening a chat', 100, (page) => busyTime(page, () => openChat(page)))

export const loadEarlierOnPicture = onPictures('loading earlier messages', 50, async (page) => {
  await showRows(page, 3000)
  return busyTime(page, () => page.evaluate(press, '#chat-load-earlier'))
})

export const streamedReplyOnPicture: Measure = {
  what: `${LONG_REPLY}, ${WHERE}`,
  unit: 'ms',
  async run(bench) {
    const value = await longestTaskOfReply(bench, '?phone=ios', (page) => page.evaluate(putPictures))
    return { value, limit: 50 }
  },
}

export const rest = onPictures('three seconds of a chat at rest', 10, async (page) => {
  await showRows(page, 0)
  return busyTime(page, () => page.waitForTimeout(3000))
})
