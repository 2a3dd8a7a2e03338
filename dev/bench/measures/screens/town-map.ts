/*
 * Times the town map on a simulated Android phone with ten roles: once its opening, once the
 * longest task while it is dragged. inTown prepares the phone for both: it stores the records
 * through the Capacitor bridge before the app loads, lets the start and a refresh settle, then
 * runs the measure it was given and checks that people are on the map.
 */
import type { Page } from 'playwright-core'
import type {} from '#src/town/screens/town-screens'
import { livedInTown } from '../../lived-in-town'
import { busyTime, taskTimes } from '../../main-thread'
import type { Bench, Measure } from '../../measure'
import { makeRecords } from '../../records'

const ROLES = Array.from({ length: 10 }, (_, at) => `role_${at}`)

/**
 * Keeps the generated records but replaces the profiles, the active profile and the town. The same
 * ids go into the profiles and the town, so its visits can belong to roles that exist.
 */
const townRecords = () => {
  const records = makeRecords(100)
  const [settingsKey, dbKey] = ['morvik-agent-settings-v1', 'morvik-agent-db-v1']
  const profiles = ROLES.map((id, at) => ({ id, character: { name: `住在城里的第${at}个人` } }))
  const settings = { ...JSON.parse(records[settingsKey]!), profiles, activeProfileId: ROLES[0] }
  const iosCity = livedInTown(Date.now(), ROLES)
  return {
    [settingsKey]: JSON.stringify(settings),
    [dbKey]: JSON.stringify({ ...JSON.parse(records[dbKey]!), iosCity }),
  }
}

/** Runs in the page. */
const store = async (texts: Record<string, string>) => {
  const { nativePromise } = (window as unknown as { Capacitor: { nativePromise(...call: unknown[]): Promise<void> } })
    .Capacitor
  for (const [key, value] of Object.entries(texts)) await nativePromise('Preferences', 'set', { key, value })
}

/** Runs in the page. */
const openTown = async () => {
  await window.VemoCityMap!.open()
  await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(resolve))))
}

/** Under another name this server gives the browser a phone of its own. */
const inTown = async (bench: Bench, measure: (page: Page) => Promise<number>): Promise<number> => {
  const page = await bench.beside()
  // Ends in a slash once the last word is cut off, so the paths below can be appended to it.
  const address = page.url().replace('127.0.0.1', 'town.localhost').replace('beside', '')
  await page.context().addCookies([{ name: 'simulated-phone', value: 'town', url: address }])
  await page.goto(`${address}_phone/android/beside`)
  await page.evaluate(store, townRecords())
  await page.goto(`${address}?phone=android`)
  await page.locator('#vemo-boot').waitFor({ state: 'detached' })
  // Closing a map that never was open fetches its script. What the first refresh changes is saved before.
  await page.evaluate('Promise.all([VemoCityMap.close(), MorvikAgent.refreshCityMap()])')
  await page.waitForTimeout(3000)
  const value = await measure(page)
  // Counted after the measure, which is what opens the map: a time taken on an empty town would
  // mean nothing.
  const faces = await page.locator('.ct-people').count()
  if (!faces) throw new Error('Nobody is in the town')
  await page.close()
  return value
}

export const townOpened: Measure = {
  what: 'opening the town with ten roles and 5,000 visits, once its script has come',
  unit: 'ms',
  run: async (bench) => ({
    value: await inTown(bench, (page) => busyTime(page, () => page.evaluate(openTown))),
    limit: 200,
  }),
}

const drag = async (page: Page) => {
  for (const [x, y] of [
    [60, 300],
    [330, 650],
    [200, 250],
  ] as const) {
    // Each of the three drags starts from the same point, and its 30 steps give the map a run of
    // moves rather than one jump.
    await page.mouse.move(200, 450)
    await page.mouse.down()
    await page.mouse.move(x, y, { steps: 30 })
    await page.mouse.up()
  }
  await page.waitForTimeout(300)
}

export const townDragged: Measure = {
  what: 'the longest task while the map of the town is dragged',
  unit: 'ms',
  run: async (bench) => ({
    value: await inTown(bench, async (page) => {
      await page.evaluate(openTown)
      await page.waitForTimeout(1000)
      // Opening the map and the second after it stay outside the timing; with no task recorded the
      // value is 0.
      return (await taskTimes(page, () => drag(page)))[0] ?? 0
    }),
    limit: 50,
  }),
}
