import type { Measure } from '#dev/bench/measure'
import { openBench } from '#dev/bench/open-bench'
import { requireBrowser } from '#dev/browser'
import { buildPage, stop } from './run'

const RUNS = 5

const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN

// `npm run bench -- save` takes only the measures that have this word in their line.
const word = process.argv[3] ?? ''
const files = import.meta.glob<Record<string, Measure>>('../bench/measures/**/*.ts', { eager: true })
const measures = Object.values(files)
  .flatMap((file) => Object.values(file))
  .filter(({ what }) => what.includes(word))
if (measures.length === 0) stop(`No measure has "${word}" in its line.`)

requireBrowser()
if (!buildPage()) process.exit(1)
const bench = await openBench()

for (const { what, unit, run: measure } of measures) {
  const results = []
  for (let count = 0; count < RUNS; count++) results.push(await measure(bench))
  const value = median(results.map((result) => result.value))
  const limit = median(results.map((result) => result.limit))
  if (!(value <= limit)) process.exitCode = 1
  console.log(`${value <= limit ? '✓' : '✗'} ${value.toFixed()} of ${limit.toFixed()} ${unit}  ${what}`)
}

await bench.close()
process.exit()
