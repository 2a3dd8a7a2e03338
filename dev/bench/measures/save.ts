import { busyTime, textCost } from '../main-thread'
import type { Measure } from '../measure'

export const save: Measure = {
  what: 'one save; limit: 2 × making the text once',
  unit: 'ms',
  async run(bench) {
    const { make } = await textCost(bench)
    const page = await bench.beside()
    await bench.start(page)
    const value = await busyTime(page, () => page.evaluate('MorvikAgent.createProfile().then(() => {})'))
    await page.close()
    return { value, limit: 2 * make }
  },
}
