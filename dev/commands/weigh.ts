import { writeFileSync } from 'node:fs'
import { pairsOf } from '#src/relations/minor-tone-rules'
import PERSONAS from '../personas/personas.json'
import { weighChats } from './weigh-chats'

// `node dev/run.js weigh` finds anew which words tell of a minor, after the personas or the chats have changed.

/** What is rarer stands there by chance; what weighs less stands everywhere. */
const OFTEN = 12
const CLEARLY = 0.5

/** The words that each weight has. */
const write = (file: string, weights: [word: string, weight: number][]) => {
  const words: Record<string, string> = {}
  for (const [word, weight] of weights.toSorted(
    ([one, left], [other, right]) => left - right || (one < other ? -1 : 1),
  ))
    words[weight] = words[weight] ? `${words[weight]} ${word}` : word
  writeFileSync(file, `${JSON.stringify(words, null, 2)}\n`)
  console.log(`${file}: ${weights.length} words`)
}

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

write('src/relations/minor-tone.json', weights)
write('src/relations/child-talk.json', weighChats())
