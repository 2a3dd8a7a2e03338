import type { Measure } from '../measure'
import { timeStoredText } from '../stored-text'

export const start: Measure = {
  what: 'from page load to the home drawn; limit: 1.5 × reading and parsing the same text',
  unit: 'ms',
  async run(bench) {
    const beside = await bench.beside()
    const { read, parse } = await timeStoredText(beside)
    await beside.close()

    const page = await bench.open()
    const value = await page.evaluate(() => performance.getEntriesByName('vemo-home')[0]?.startTime ?? Number.NaN)
    await page.close()
    return { value, limit: 1.5 * (read + parse) }
  },
}
