import { busyTime, textCost } from '../main-thread'
import type { Measure } from '../measure'
import { startedPage } from '../steps'

export const fullBackup: Measure = {
  what: 'the export of a full backup; limit: 3 × making the text once',
  unit: 'ms',
  async run(bench) {
    const { make } = await textCost(bench)
    const page = await startedPage(bench)
    const value = await busyTime(page, () => page.evaluate('VemoBackup.exportSnapshot()'))
    await page.close()
    return { value, limit: 3 * make }
  },
}
