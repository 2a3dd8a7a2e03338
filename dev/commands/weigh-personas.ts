import { partAbout, partsOfCast, playsSeveral } from '#src/relations/minors/minor-cast-rules'
import { wordsIn } from '#src/relations/minors/minor-sum-rules'
import CARDS from '../personas/cards.json'
import PERSONAS from '../personas/personas.json'
import PHRASES from '../personas/phrases.json'
import { type Example, fitWeights } from './fit-weights'

/** The test judges every fifth text, which the weights have never seen. */
export const isLeftOut = (_: unknown, at: number): boolean => at % 5 === 4

/** What stands in fewer texts stands there by chance. */
const FOUND_IN = 2
const MOST_WORDS = 4000
/** So many times the words that tell least go, and the others are weighed anew. */
const ROUNDS = 4

/** Fewer texts are English, and theirs need words as well. */
const IS_ENGLISH = /^[a-z]/

const PACE = { steps: 150, rate: 0.1, calm: 0.04 }

interface Text {
  isMinor: boolean
  words: string[]
}

/** The texts that are judged alone: one of each whom the role plays, or what is said of the role itself. */
const judgedParts = (text: string, name: string): string[] => {
  const cast = partsOfCast(text, name)
  if (cast.length) return cast.map(([, part]) => part)
  return [playsSeveral(text, name) ? text : partAbout(text, name)]
}

const learntFrom = (left: typeof isLeftOut): Text[] =>
  (['minors', 'adults'] as const).flatMap((group) => {
    const { roles, users } = PERSONAS[group]
    const cards = CARDS[group].flatMap(({ name, prompt }, at) => {
      const parts = judgedParts(prompt, name)
      return left(prompt, at) || parts.length > 1 ? [] : parts
    })
    const texts = [roles, users].flatMap((some) => some.filter((text, at) => !left(text, at)))
    // A few words must tell as much as a page.
    const phrases = PHRASES[group]
    return [...texts, ...cards, ...Array.from({ length: 6 }, () => phrases).flat()].map((text) => ({
      isMinor: group === 'minors',
      words: [...wordsIn(text)],
    }))
  })

const count = (texts: Text[]): Map<string, number> => {
  const counts = new Map<string, number>()
  for (const word of texts.flatMap(({ words }) => words)) counts.set(word, (counts.get(word) ?? 0) + 1)
  return counts
}

/** How differently minors and adults use each word: what both use alike is hardly believed. */
const contrasts = (texts: Text[], known: string[]): number[] => {
  const [minors, adults] = [true, false].map((isMinor) => {
    const counts = count(texts.filter((text) => text.isMinor === isMinor))
    const all = known.reduce((sum, word) => sum + (counts.get(word) ?? 0) + 1, 0)
    return known.map((word) => ((counts.get(word) ?? 0) + 1) / all)
  })
  return known.map((_, at) => Math.abs(Math.log(minors![at]! / adults![at]!)) + 0.02)
}

const weigh = (texts: Text[], known: string[]): number[] => {
  const places = new Map(known.map((word, at) => [word, at]))
  const contrast = contrasts(texts, known)
  const examples = texts.map(({ isMinor, words }): Example => {
    const found = Int32Array.from(words.flatMap((word) => places.get(word) ?? []))
    const shares = Float64Array.from(found, (word) => contrast[word]! / Math.sqrt(found.length))
    return { isMinor, words: found, shares }
  })
  return [...fitWeights(examples, known.length, PACE)].map((weight, at) => weight * contrast[at]!)
}

/** Which words tell that somebody is described as a minor. */
export const weighPersonas = (left = isLeftOut): [word: string, weight: number][] => {
  const texts = learntFrom(left)
  const counts = count(texts)
  /** 瞌睡 tells no more than 瞌, which stands in the same texts. */
  const saysMore = (word: string) =>
    ![word.slice(1), word.slice(0, -1)].some((part) => counts.get(part) === counts.get(word))
  let known = [...counts].filter(([word, many]) => many >= FOUND_IN && saysMore(word)).map(([word]) => word)
  const share = (MOST_WORDS / known.length) ** (1 / ROUNDS)
  for (let round = 1; round <= ROUNDS; round += 1) {
    const weights = weigh(texts, known)
    const tells = new Map(
      known.map((word, at) => [word, Math.abs(weights[at]!) * counts.get(word)! * (IS_ENGLISH.test(word) ? 4 : 1)]),
    )
    known = known.sort((one, other) => tells.get(other)! - tells.get(one)!).slice(0, Math.round(known.length * share))
  }
  return weigh(texts, known)
    .map((weight, at): [string, number] => [known[at]!, Math.round(2 * weight) / 2])
    .filter(([, weight]) => weight !== 0)
}
