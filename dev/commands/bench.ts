import { preview } from 'vite'
import type { Measure } from '../bench/measure'
import { openBench } from '../bench/open-bench'
import { requireBrowser } from '../browser'
import { buildPage } from './run'

const RUNS = 5

const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN

requireBrowser()
if (!buildPage()) process.exit(1)
const server = await preview({ preview: { host: '127.0.0.1', port: 0 } })
const bench = await openBench(server.resolvedUrls?.local[0] ?? '')

const files = import.meta.glob<Record<string, Measure>>('../bench/measures/*.ts', { eager: true })
for (const { what, unit, run: measure } of Object.values(files).flatMap((file) => Object.values(file))) {
  const results = []
  for (let count = 0; count < RUNS; count++) results.push(await measure(bench))
  const value = median(results.map((result) => result.value))
  const limit = median(results.map((result) => result.limit))
  if (!(value <= limit)) process.exitCode = 1
  console.log(`${value <= limit ? '✓' : '✗'} ${value.toFixed()} of ${limit.toFixed()} ${unit}  ${what}`)
}

await bench.close()
await server.close()
process.exit()
