import { writeFileSync } from 'node:fs'
import { pairsOf } from '#src/relations/minor-tone-rules'
import PERSONAS from '../personas/personas.json'

// `node dev/run.js weigh` counts anew which words tell of a minor, after the personas have changed.

/** What is rarer stands there by chance; what weighs less stands everywhere. */
const OFTEN = 12
const CLEARLY = 0.5
const FILE = 'src/relations/minor-tone.json'

const groups = [PERSONAS.minors, PERSONAS.adults].map(({ roles, users }) => [...roles, ...users])

const counts = new Map<string, number[]>()
for (const [group, texts] of groups.entries()) {
  for (const pair of texts.flatMap(pairsOf)) {
    const count = counts.get(pair) ?? groups.map(() => 0)
    count[group]!++
    counts.set(pair, count)
  }
}

const weights = [...counts]
  .filter(([, [minors, adults]]) => minors! + adults! >= OFTEN)
  .map(([pair, count]): [string, number] => {
    const [ofMinors, ofAdults] = groups.map((texts, group) => (count[group]! + 1) / texts.length)
    return [pair, Math.round(10 * Math.log(ofMinors! / ofAdults!)) / 10]
  })
  .filter(([, weight]) => Math.abs(weight) >= CLEARLY)
  .toSorted(([pair, left], [other, right]) => left - right || (pair < other ? -1 : 1))

const words: Record<string, string> = {}
for (const [pair, weight] of weights) words[weight] = words[weight] ? `${words[weight]} ${pair}` : pair

writeFileSync(FILE, `${JSON.stringify(words, null, 2)}\n`)
console.log(`${FILE}: ${weights.length} words`)
