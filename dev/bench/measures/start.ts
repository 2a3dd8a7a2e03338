import { busyTime, textCost } from '../main-thread'
import type { Measure } from '../measure'

export const start: Measure = {
  what: 'from page load to the home drawn; limit: 1.5 × reading and parsing the same text',
  unit: 'ms',
  async run(bench) {
    const { readAndParse } = await textCost(bench)
    const page = await bench.beside()
    // The first page of a process also pays for the browser's own start: fonts, graphics.
    await bench.start(page)
    const value = await busyTime(page, () => bench.start(page))
    await page.close()
    return { value, limit: 1.5 * readAndParse }
  },
}
