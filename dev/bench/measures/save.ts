import type { Measure } from '../measure'
import { timeStoredText } from '../stored-text'

export const save: Measure = {
  what: 'one save, on the main thread; limit: 2 × making the text once',
  unit: 'ms',
  async run(bench) {
    const beside = await bench.beside()
    const { make } = await timeStoredText(beside)
    await beside.close()

    const page = await bench.open()
    const session = await page.context().newCDPSession(page)
    await session.send('Performance.enable')
    const busyTime = async () => {
      const { metrics } = await session.send('Performance.getMetrics')
      return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN) * 1000
    }
    const before = await busyTime()
    await page.evaluate('MorvikAgent.createProfile().then(() => {})')
    const value = (await busyTime()) - before
    await page.close()
    return { value, limit: 2 * make }
  },
}
