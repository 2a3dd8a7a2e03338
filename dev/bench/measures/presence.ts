import type { Page } from 'playwright-core'
import { startModelService } from '#dev/services/model/service'
import { taskTimes } from '../main-thread'
import type { Measure } from '../measure'

/** Runs in the page. Everything is switched on, so that it is all looked at; nothing is due. */
const switchOn = async (baseUrl: string) => {
  const { getSettings, saveSettings, setElevatedGuard } = window.MorvikAgent
  await saveSettings({
    provider: { type: 'openai-compatible', baseUrl, apiKey: 'x', model: 'practice' },
    checkIn: { ...getSettings().checkIn, enabled: true, idleMinutes: 1440 },
  })
  await setElevatedGuard({ characterId: 'profile_0' })
}

/** Runs in the page. The other measures find the settings as they were. */
const switchOff = async () => {
  const { getSettings, saveSettings, setElevatedGuard } = window.MorvikAgent
  await saveSettings({ provider: { apiKey: '' }, checkIn: { ...getSettings().checkIn, enabled: false } })
  await setElevatedGuard({ characterId: '' })
}

/** Runs in the page: counts writes of the data record in `window.done`. */
const countWork = () => {
  const done = { count: 0 }
  const { put } = IDBObjectStore.prototype
  IDBObjectStore.prototype.put = function (value, key) {
    if (key === 'morvik-agent-db-v1') done.count += 1
    return put.call(this, value, key)
  }
  Object.assign(window, { done })
}

/**
 * Runs in the page before the app: `passMinutes` moves its clock on and runs the long timers that come due.
 * Playwright's own clock would stay with the pages of all later measures.
 */
const installFastClock = () => {
  const real = { now: Date.now, later: window.setTimeout.bind(window), clear: window.clearTimeout.bind(window) }
  const timers = new Map<number, { task(): void; at: number; every?: number }>()
  let ahead = 0
  let lastId = 1e9
  const now = () => real.now() + ahead
  const add = (task: () => void, ms: number, every?: number) => {
    timers.set(++lastId, { task, at: now() + ms, every })
    return lastId
  }
  const clear = (id: number) => timers.delete(id) || real.clear(id)
  Date.now = now
  Object.assign(window, {
    setTimeout: (task: () => void, ms = 0) => (ms < 1000 ? real.later(task, ms) : add(task, ms)),
    setInterval: (task: () => void, ms = 0) => add(task, ms, ms),
    clearTimeout: clear,
    clearInterval: clear,
    async passMinutes(minutes: number) {
      for (let second = 0; second < minutes * 60; second += 5) {
        ahead += 5000
        for (const [id, timer] of [...timers].filter(([, { at }]) => at <= now())) {
          if (timer.every) timer.at = now() + timer.every
          else timers.delete(id)
          timer.task()
        }
        await new Promise((resolve) => real.later(resolve))
      }
      // A save that was asked for last has its time to begin.
      await new Promise((resolve) => real.later(resolve, 500))
    },
  })
}

const setBackground = (page: Page, background: boolean) =>
  page.evaluate((given) => window.simulatedPhone?.do('setBackground', given), { background })

export const quietHour: Measure = {
  what: 'an open hour with nothing due: writes of the data record, and questions to a model',
  unit: 'times',
  async run(bench) {
    const service = await startModelService()
    const page = await bench.beside()
    await page.addInitScript(installFastClock)
    await bench.start(page)
    await page.evaluate(switchOn, service.baseUrl)
    // What is due, the day's ratings for one, gets done first.
    await page.evaluate('MorvikAgent.runDueAffectionRatings()')
    await page.evaluate('passMinutes(6)')
    const before = service.requests.length
    await page.evaluate(countWork)
    await page.evaluate('passMinutes(60)')
    const questions = service.requests.length - before
    const writes: number = await page.evaluate('done.count')
    await page.evaluate(switchOff)
    await page.close()
    await service.close()
    return { value: writes + questions, limit: 0 }
  },
}

export const backInFront: Measure = {
  what: 'the longest task of coming back to the front on Android',
  unit: 'ms',
  async run(bench) {
    const service = await startModelService()
    const page = await bench.beside()
    await bench.start(page, 'android')
    await page.evaluate(switchOn, service.baseUrl)
    await page.evaluate('MorvikAgent.runDueAffectionRatings()')
    await setBackground(page, true)
    // What the start and the leaving have set off is not counted.
    await page.waitForTimeout(3000)
    const [longest = 0] = await taskTimes(page, async () => {
      await setBackground(page, false)
      await page.evaluate('MorvikAgent.refreshAndroidProactive()')
      await page.waitForTimeout(1000)
    })
    await page.evaluate(switchOff)
    await page.close()
    await service.close()
    return { value: longest, limit: 50 }
  },
}
