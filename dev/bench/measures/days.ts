import type { Page } from 'playwright-core'
import { taskTimes } from '../main-thread'
import type { Bench, Measure } from '../measure'

const DAYS = 14
const ROLES = 10
/** The last of the bench's messages was written then, so the days before are full of them. */
const NOW = Date.parse('2024-03-10T23:45+08:00')

/** Runs in the page. */
const storeRecords = async ({ address, roles }: { address: string; roles: number }) => {
  const texts: Record<string, string> = await (await fetch(address)).json()
  const settings = JSON.parse(texts['morvik-agent-settings-v1']!)
  for (let more = settings.profiles.length; more < roles; more += 1) {
    settings.profiles.push({ ...settings.profiles[0], id: `profile_${more}` })
  }
  texts['morvik-agent-settings-v1'] = JSON.stringify(settings)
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

/** Runs in the page before the app. Saves are counted and put off: they have a measure of their own. */
const prepareClock = (now: number) => {
  const offset = now - Date.now()
  const real = { now: Date.now, later: window.setTimeout.bind(window) }
  const saves = { count: 0 }
  Date.now = () => real.now() + offset
  Object.assign(window, {
    saves,
    setTimeout: (task: () => void, ms = 0) => {
      if (ms !== 50) return real.later(task, ms)
      saves.count += 1
      return real.later(task, 3_600_000)
    },
  })
}

/** Runs in the page, and answers when the days are there. */
const beginLife = async (startedAt: number) => {
  const { saveWorldSettings, runWorldSchedule } = window.MorvikAgent
  void saveWorldSettings({ enabled: true, timezone: 'Asia/Shanghai', startedAt })
  await new Promise<void>((applied) => void runWorldSchedule({ notify: false, applied }))
}

/** The app with ten roles and a fortnight to catch up on, in a storage that the other measures do not see. */
const openFortnight = async (bench: Bench): Promise<Page> => {
  const page = await bench.beside()
  await page.goto(page.url().replace('127.0.0.1', 'localhost'))
  await page.evaluate(storeRecords, { address: '/records.json', roles: ROLES })
  await page.addInitScript(prepareClock, NOW)
  await page.goto(page.url().replace('beside', ''))
  await page.locator('#vemo-boot').waitFor({ state: 'detached' })
  await page.waitForTimeout(2500)
  return page
}

const STARTED = NOW - (DAYS - 1) * 86_400_000

export const catchUp: Measure = {
  what: `the longest task of catching up ${DAYS} days for ${ROLES} roles, besides the save`,
  unit: 'ms',
  async run(bench) {
    const page = await openFortnight(bench)
    const [longest = 0] = await taskTimes(page, () => page.evaluate(beginLife, STARTED))
    const made = await page.evaluate(
      ({ first, last }) =>
        [first, last].filter((localDate) =>
          window.MorvikAgent.getWorldTimeline({ characterId: 'profile_9', localDate }),
        ).length,
      { first: '2024-02-26', last: '2024-03-10' },
    )
    if (made !== 2) throw new Error('The days were not made.')
    await page.close()
    return { value: longest, limit: 50 }
  },
}

export const nothingDue: Measure = {
  what: "saves of ten looks at the roles' days when nothing is due",
  unit: 'times',
  async run(bench) {
    const page = await openFortnight(bench)
    await page.evaluate(beginLife, STARTED)
    const value = await page.evaluate(async () => {
      const { saves } = window as unknown as { saves: { count: number } }
      const before = saves.count
      for (let times = 0; times < 10; times += 1) await window.MorvikAgent.runWorldSchedule()
      return saves.count - before
    })
    await page.close()
    return { value, limit: 0 }
  },
}
