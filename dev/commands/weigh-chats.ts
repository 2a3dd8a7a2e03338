import { pairsOf } from '#src/relations/minors/minor-tone-rules'
import CHATS from '../personas/chats.json'
import { type Example, fitWeights } from './fit-weights'

/** The test judges every fifth person, whom the weights have never seen. */
export const isLeftOut = (_: unknown, at: number): boolean => at % 5 === 4

/** What fewer people have said stands there by chance. */
const SAID_BY = 6
const MOST_WORDS = 400

/** Parts of what somebody said, each as telling as the whole: more to learn from. */
const PARTS = [2, 3, 4]
const SCALE = 5

const PACE = { steps: 300, rate: 0.02, calm: 15 }

const count = (words: string[]): Map<string, number> => {
  const counts = new Map<string, number>()
  for (const word of words) counts.set(word, (counts.get(word) ?? 0) + 1)
  return counts
}

/** Which words tell that a child is chatting. */
export const weighChats = (): [word: string, weight: number][] => {
  const people = [CHATS.adults, CHATS.children].flatMap((group, isMinor) =>
    group.filter((_, at) => !isLeftOut(_, at)).map((said) => ({ isMinor: isMinor === 1, messages: said.map(pairsOf) })),
  )
  const saidBy = count(people.flatMap(({ messages }) => [...new Set(messages.flat())]))
  const known = [...saidBy].filter(([, many]) => many >= SAID_BY).map(([word]) => word)
  const places = new Map(known.map((word, at) => [word, at]))
  const examples = people.flatMap(({ isMinor, messages }) =>
    PARTS.flatMap((parts) =>
      Array.from({ length: parts }, (_, part): Example => {
        const some = messages.filter((_, at) => at % parts === part)
        const counts = [...count(some.flat())].filter(([word]) => places.has(word))
        return {
          isMinor,
          words: Int32Array.from(counts, ([word]) => places.get(word)!),
          shares: Float64Array.from(counts, ([, many]) => (SCALE * many) / some.length),
        }
      }),
    ),
  )
  return [...fitWeights(examples, known.length, PACE)]
    .map((weight, at): [string, number] => [known[at]!, Math.round(10 * SCALE * weight) / 10])
    .sort(([, one], [, other]) => Math.abs(other) - Math.abs(one))
    .slice(0, MOST_WORDS)
}
