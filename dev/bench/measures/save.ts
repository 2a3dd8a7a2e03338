import { busyTime, taskTimes, textCost } from '../main-thread'
import type { Measure } from '../measure'
import { saveData } from '../steps'

export const save: Measure = {
  what: 'one save; limit: 2 × making the text once',
  unit: 'ms',
  async run(bench) {
    const { make } = await textCost(bench)
    const page = await bench.beside()
    await bench.start(page)
    const value = await busyTime(page, () => page.evaluate(saveData))
    await page.close()
    return { value, limit: 2 * make }
  },
}

export const saveOnAndroid: Measure = {
  what: 'the longest task of a save on Android',
  unit: 'ms',
  async run(bench) {
    const page = await bench.beside()
    await bench.start(page, 'android')
    const [longest = 0] = await taskTimes(page, () => page.evaluate(saveData))
    await page.close()
    return { value: longest, limit: 50 }
  },
}
