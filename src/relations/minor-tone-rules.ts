import WORDS from './minor-tone.json'
import { plainWriting } from './minor-words-rules'

/** From the words that each weight has. */
export const weightsOf = (words: Record<string, string>): Map<string, number> =>
  new Map(Object.entries(words).flatMap(([weight, some]) => some.split(' ').map((word) => [word, Number(weight)])))

/**
 * No table of signs is ever complete. A description tells of a minor by its whole tone as well: by words that stand
 * more often in those of minors than in those of adults. `node dev/run.js weigh` counts them in `dev/personas/`.
 */
const weights = weightsOf(WORDS)

/** Each Chinese sign of a text, and each two that stand side by side. */
export const pairsOf = (text: string): string[] => {
  const runs = plainWriting(text).match(/[\u4e00-\u9fa5]+/g) ?? []
  return [...new Set(runs.flatMap((run) => [...run].flatMap((sign, at) => [sign, run.slice(at, at + 2)])))]
}

/** Chosen so that hardly an adult is taken for a minor. A few words have no tone. */
const TELLS = 0.5
const ENOUGH = 7

export const soundsLikeMinor = (text: string): boolean => {
  const known = pairsOf(text).flatMap((pair) => weights.get(pair) ?? [])
  const sum = known.reduce((all, weight) => all + weight, 0)
  // The square root lets a long text be surer than a short one, though not by its length alone.
  return known.length >= ENOUGH && sum > TELLS * Math.sqrt(known.length)
}
