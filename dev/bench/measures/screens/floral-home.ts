import type { Page } from 'playwright-core'
import { busyTime, taskTimes } from '../../main-thread'
import type { Bench, Measure } from '../../measure'
import { press } from '../../steps'

const onFloralHome = async (bench: Bench, measure: (page: Page) => Promise<number>): Promise<number> => {
  const page = await bench.beside()
  await bench.start(page, 'android')
  await page.evaluate('VemoFloralHome.activate()')
  try {
    await page.locator('#fl-home-ear').waitFor()
    await page.waitForTimeout(2000)
    return await measure(page)
  } finally {
    // The other measures share this storage.
    await page.evaluate('VemoFloralHome.deactivate()')
    await page.close()
  }
}

export const floralHomeAtRest: Measure = {
  what: 'the floral home at rest for two seconds',
  unit: 'ms',
  run: async (bench) => ({
    value: await onFloralHome(bench, (page) => busyTime(page, () => page.waitForTimeout(2000))),
    limit: 10,
  }),
}

const leafThrough = async (page: Page) => {
  await page.mouse.move(200, 400)
  for (const tab of ['home-touch', 'home-settings', 'home-ear']) {
    await page.evaluate(press, `#fl-navigation [data-page="${tab}"]`)
    await page.mouse.wheel(0, 400)
    await page.waitForTimeout(200)
  }
}

export const floralHomeLeafedThrough: Measure = {
  what: 'the longest task while leafing through the floral home',
  unit: 'ms',
  run: async (bench) => ({
    value: await onFloralHome(bench, async (page) => (await taskTimes(page, () => leafThrough(page)))[0] ?? 0),
    limit: 50,
  }),
}
