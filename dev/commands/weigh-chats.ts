import { pairsOf } from '#src/relations/minor-tone-rules'
import CHATS from '../personas/chats.json'

/** The test judges every fifth person, whom the weights have never seen. */
export const isLeftOut = (_: unknown, at: number): boolean => at % 5 === 4

/** What fewer people have said stands there by chance. */
const SAID_BY = 6
const MOST_WORDS = 400

/** Parts of what somebody said, each as telling as the whole: more to learn from. */
const PARTS = [2, 3, 4]
const SCALE = 5

const STEPS = 300
const RATE = 0.02
/** Keeps the weights small, so that no word is believed for the few people who used it. */
const CALM = 15

interface Example {
  isMinor: boolean
  /** How much of each word it holds. */
  words: [word: number, share: number][]
}

/** A logistic regression. The same people give the same weights each time. */
const fitWeights = (examples: Example[], count: number): number[] => {
  const weights = new Array<number>(count).fill(0)
  const pace = [...weights]
  const scale = [...weights]
  for (let step = 1; step <= STEPS; step += 1) {
    const slope = weights.map((weight) => (CALM * weight) / examples.length)
    for (const { words, isMinor } of examples) {
      const sum = words.reduce((all, [word, share]) => all + weights[word]! * share, 0)
      const error = (1 / (1 + Math.exp(-sum)) - Number(isMinor)) / examples.length
      for (const [word, share] of words) slope[word]! += error * share
    }
    for (const [word, change] of slope.entries()) {
      pace[word] = 0.9 * pace[word]! + 0.1 * change
      scale[word] = 0.999 * scale[word]! + 0.001 * change ** 2
      const ahead = pace[word]! / (1 - 0.9 ** step)
      weights[word]! -= (RATE * ahead) / (Math.sqrt(scale[word]! / (1 - 0.999 ** step)) + 1e-8)
    }
  }
  return weights
}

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
        return { isMinor, words: counts.map(([word, many]) => [places.get(word)!, (SCALE * many) / some.length]) }
      }),
    ),
  )
  return fitWeights(examples, known.length)
    .map((weight, at): [string, number] => [known[at]!, Math.round(10 * SCALE * weight) / 10])
    .sort(([, one], [, other]) => Math.abs(other) - Math.abs(one))
    .slice(0, MOST_WORDS)
}
