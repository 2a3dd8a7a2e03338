import { PLACES } from '#src/relations/minors/child-talk-rules'
import { placesOf } from '#src/relations/minors/minor-sum-rules'
import CHATS from '../personas/chats.json'
import { type Example, fitWeights } from './fit-weights'
import { wholeWeights } from './write-weights'

/** The test judges every fifth person, whom the weights have never seen. */
export const isLeftOut = (_: unknown, at: number): boolean => at % 5 === 4

/** What fewer people have said stands there by chance. */
const SAID_BY = 6
const MOST_WORDS = 400

/** Parts of what somebody said, each as telling as the whole: more to learn from. */
const PARTS = [2, 3, 4]
const SCALE = 5

const PACE = { steps: 300, rate: 0.02, calm: 15 }

const count = (places: number[]): Map<number, number> => {
  const counts = new Map<number, number>()
  for (const place of places) counts.set(place, (counts.get(place) ?? 0) + 1)
  return counts
}

/** Which words tell that a child is chatting, by their places. */
export const weighChats = (left = isLeftOut): Map<number, number> => {
  const people = [CHATS.adults, CHATS.children].flatMap((group, isMinor) =>
    group
      .filter((said, at) => !left(said, at))
      .map((said) => ({ isMinor: isMinor === 1, messages: said.map((text) => [...placesOf(text, PLACES)]) })),
  )
  const saidBy = count(people.flatMap(({ messages }) => [...new Set(messages.flat())]))
  const known = [...saidBy].flatMap(([place, many]) => (many >= SAID_BY ? [place] : []))
  const indexes = new Map(known.map((place, at) => [place, at]))
  const examples = people.flatMap(({ isMinor, messages }) =>
    PARTS.flatMap((parts) =>
      Array.from({ length: parts }, (_, part): Example => {
        const some = messages.filter((_, at) => at % parts === part)
        const counts = [...count(some.flat())].filter(([place]) => indexes.has(place))
        return {
          isMinor,
          words: Int32Array.from(counts, ([place]) => indexes.get(place)!),
          shares: Float64Array.from(counts, ([, many]) => (SCALE * many) / some.length),
        }
      }),
    ),
  )
  const weights = [...fitWeights(examples, known.length, PACE)].map((weight, at): [number, number] => [
    known[at]!,
    weight,
  ])
  return wholeWeights(weights.sort(([, one], [, other]) => Math.abs(other) - Math.abs(one)).slice(0, MOST_WORDS))
}
