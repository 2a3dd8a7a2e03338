import type { Page } from 'playwright-core'
import { startModelService } from '../../services/model/service'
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

/** The page's clock jumps from timer to timer, and stands still afterwards. */
const passMinutes = async (page: Page, minutes: number) => {
  const session = await page.context().newCDPSession(page)
  const passed = new Promise((resolve) => session.once('Emulation.virtualTimeBudgetExpired', resolve))
  const budget = minutes * 60_000
  await session.send('Emulation.setVirtualTimePolicy', { policy: 'pauseIfNetworkFetchesPending', budget })
  await passed
}

const setBackground = (page: Page, background: boolean) =>
  page.evaluate((given) => window.simulatedPhone?.do('setBackground', given), { background })

export const quietHour: Measure = {
  what: 'an open hour with nothing due: writes of the data record, and questions to a model',
  unit: 'times',
  async run(bench) {
    const service = await startModelService()
    const page = await bench.beside()
    await bench.start(page)
    await page.evaluate(switchOn, service.baseUrl)
    // What is due, the day's ratings for one, gets done first.
    await page.evaluate('MorvikAgent.runDueAffectionRatings()')
    await passMinutes(page, 6)
    const before = service.requests.length
    await page.evaluate(countWork)
    await passMinutes(page, 60)
    const questions = service.requests.length - before
    const writes: number = await page.evaluate('done.count')
    await Promise.all([page.evaluate(switchOff), passMinutes(page, 1)])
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
