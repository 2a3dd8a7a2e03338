import { taskTimes } from '../main-thread'
import type { Measure } from '../measure'

const setBackground = (background: boolean) => `simulatedPhone.do('setBackground', { background: ${background} })`

export const backInFront: Measure = {
  what: 'the longest task of coming back to the front on Android',
  unit: 'ms',
  async run(bench) {
    const page = await bench.beside()
    await bench.start(page, 'android')
    await page.evaluate(setBackground(true))
    // What the start and the leaving have set off is not counted.
    await page.waitForTimeout(3000)
    const [longest = 0] = await taskTimes(page, async () => {
      await page.evaluate(setBackground(false))
      await page.evaluate('MorvikAgent.refreshAndroidProactive()')
      await page.waitForTimeout(1000)
    })
    await page.close()
    return { value: longest, limit: 50 }
  },
}
