import { writeFileSync } from 'node:fs'
import { weighChats } from './weigh-chats'
import { weighPersonas } from './weigh-personas'
import { writeWeights } from './write-weights'

// `node dev/run.js weigh` finds anew which words tell of a minor, after the personas or the chats have changed.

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

writeFileSync(
  'src/relations/minors/minor-weights.json',
  `${JSON.stringify(writeWeights(weighPersonas()).match(/.{1,116}/g), null, 2)}\n`,
)
write('src/relations/minors/child-talk.json', weighChats())
