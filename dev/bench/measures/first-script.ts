import { gzipSync } from 'node:zlib'
import type { Measure } from '../measure'

export const firstScript: Measure = {
  what: 'the scripts that the start loads, gzip',
  unit: 'KB',
  async run(bench) {
    const page = await bench.beside()
    await bench.start(page)
    const scripts = await page.evaluate(() =>
      Promise.all(
        performance
          .getEntriesByType('resource')
          .filter(({ name }) => name.endsWith('.js'))
          .map(async ({ name }) => (await fetch(name)).text()),
      ),
    )
    await page.close()
    return { value: scripts.reduce((sum, script) => sum + gzipSync(script).length, 0) / 1000, limit: 305 }
  },
}
