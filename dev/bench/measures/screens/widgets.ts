import type { Page } from 'playwright-core'
// What steps find on the page's window.
import type {} from '#src/widgets/screens/widget-home'
import { busyTime, taskTimes, textCost } from '../../main-thread'
import type { Bench, Measure } from '../../measure'

/** Runs in the page: as many widgets as there is room for, each a photograph of its own, in all their sizes. */
const fillHome = async () => {
  const bytes = await (await fetch('pictures/harbour.jpg')).arrayBuffer()
  const opening = indexedDB.open('vemo-ear-widgets')
  await new Promise((resolve) => {
    opening.onupgradeneeded = () => {
      for (const store of ['assets', 'renders']) opening.result.createObjectStore(store)
    }
    opening.onsuccess = resolve
  })
  const change = opening.result.transaction('assets', 'readwrite')
  const sizes = ['m', 'tall', 's', 's', 'xs', 'xs', 'xs', 'l']
  const items = Array.from({ length: 24 }, (_, at) => {
    change.objectStore('assets').put({ bytes, w: 1170, h: 2532, createdAt: 0 }, `img_${at}`)
    const media = { assetId: `img_${at}`, crop: { x: 0.5, y: 0.5, zoom: 1 } }
    return { id: `w${at}`, type: 'photo', size: sizes[at % sizes.length], bind: {}, media, style: {} }
  })
  await new Promise((resolve) => {
    change.oncomplete = resolve
  })
  opening.result.close()
  const { config, keyFor, themeId } = window.VemoEarWidgets!
  localStorage.setItem(keyFor('layout', themeId()), JSON.stringify({ ...config(), source: 'user', items }))
}

const onFullHome = async (bench: Bench, measure: (page: Page) => Promise<number>): Promise<number> => {
  const page = await bench.beside()
  // Where another measure has left a chat, the app would go back to it.
  await page.evaluate(() => localStorage.removeItem('vemo_last_session'))
  await bench.start(page, 'ios')
  await page.evaluate(fillHome)
  // The first start renders the pictures in their sizes, and keeps them.
  await bench.start(page, 'ios')
  await page.waitForSelector('.ew-photo.ew-media')
  await page.waitForTimeout(2000)
  try {
    return await measure(page)
  } finally {
    // The other measures share this storage.
    await page.evaluate(() => localStorage.removeItem(window.VemoEarWidgets!.keyFor('layout', 'minimal')))
    await page.close()
  }
}

export const startWithPhotos: Measure = {
  what: 'the start of an iPhone with 24 photo widgets; limit: 1.5 × reading and parsing the text of 100,000 messages',
  unit: 'ms',
  async run(bench) {
    const { readAndParse } = await textCost(bench)
    const value = await onFullHome(bench, (page) => busyTime(page, () => bench.start(page, 'ios')))
    return { value, limit: 1.5 * readAndParse }
  },
}

/** By its handle, to every corner of the screen and beyond the last widget. */
const dragAbout = async (page: Page) => {
  const handle = (await page.locator('.ew-handle').nth(1).boundingBox())!
  await page.mouse.move(handle.x + 10, handle.y + 10)
  await page.mouse.down()
  for (const [x, y] of [
    [300, 500],
    [60, 700],
    [200, 830],
    [200, 300],
  ] as const) {
    await page.mouse.move(x, y, { steps: 30 })
    await page.waitForTimeout(300)
  }
  await page.mouse.up()
  await page.waitForTimeout(400)
}

export const dragWidget: Measure = {
  what: 'the longest task while one of 24 photo widgets is dragged about',
  unit: 'ms',
  run: async (bench) => ({
    value: await onFullHome(bench, async (page) => {
      await page.locator('.ew-pen').click()
      await page.waitForTimeout(500)
      return (await taskTimes(page, () => dragAbout(page)))[0] ?? 0
    }),
    limit: 50,
  }),
}
