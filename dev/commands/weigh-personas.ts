import { partAbout, partsOfCast, playsSeveral } from '#src/relations/minors/minor-cast-rules'
import { placesOf } from '#src/relations/minors/minor-sum-rules'
import CARDS from '../personas/cards.json'
import PERSONAS from '../personas/personas.json'
import PHRASES from '../personas/phrases.json'
import { type Example, fitWeights } from './fit-weights'
import { wholeWeights } from './write-weights'

/** The test judges every tenth text, which the weights have never seen. */
export const isLeftOut = (_: unknown, at: number): boolean => at % 10 === 9
/** What stands in fewer texts stands there by chance. */
const FOUND_IN = 2
const MOST_PLACES = 7000
/** So many times the places that tell least go, and the others are weighed anew. */
const ROUNDS = 3

const PACE = { steps: 150, rate: 0.1, calm: 0.04 }
interface Text {
  isMinor: boolean
  places: number[]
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
      places: [...placesOf(text)],
    }))
  })

const count = (texts: Text[]): Map<number, number> => {
  const counts = new Map<number, number>()
  for (const { places } of texts) for (const place of places) counts.set(place, (counts.get(place) ?? 0) + 1)
  return counts
}

/** How differently minors and adults use each place: what both use alike is hardly believed. */
const contrasts = (texts: Text[], known: number[]): number[] => {
  const [minors, adults] = [true, false].map((isMinor) => {
    const counts = count(texts.filter((text) => text.isMinor === isMinor))
    const all = known.reduce((sum, place) => sum + (counts.get(place) ?? 0) + 1, 0)
    return known.map((place) => ((counts.get(place) ?? 0) + 1) / all)
  })
  return known.map((_, at) => Math.abs(Math.log(minors![at]! / adults![at]!)) + 0.02)
}

const weigh = (texts: Text[], known: number[]): number[] => {
  const indexes = new Map(known.map((place, at) => [place, at]))
  const contrast = contrasts(texts, known)
  const examples = texts.map(({ isMinor, places }): Example => {
    const words = Int32Array.from(places.flatMap((place) => indexes.get(place) ?? []))
    return { isMinor, words, shares: Float64Array.from(words, (at) => contrast[at]! / Math.sqrt(words.length)) }
  })
  return [...fitWeights(examples, known.length, PACE)].map((weight, at) => weight * contrast[at]!)
}

/** What tells that somebody is described as a minor, by the places of its words. */
export const weighPersonas = (left = isLeftOut): Map<number, number> => {
  const texts = learntFrom(left)
  const counts = count(texts)
  let known = [...counts].flatMap(([place, many]) => (many >= FOUND_IN ? [place] : []))
  const share = (MOST_PLACES / known.length) ** (1 / ROUNDS)
  for (let round = 1; round <= ROUNDS; round += 1) {
    const weights = weigh(texts, known)
    const tells = new Map(known.map((place, at) => [place, Math.abs(weights[at]!) * counts.get(place)!]))
    known = known.sort((one, other) => tells.get(other)! - tells.get(one)!).slice(0, Math.round(known.length * share))
  }
  return wholeWeights(weigh(texts, known).map((weight, at) => [known[at]!, weight]))
}
