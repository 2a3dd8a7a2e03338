import { plainWriting } from './minor-words-rules'

/** From the words that each weight has. */
export const weightsOf = (words: Record<string, string>): Map<string, number> =>
  new Map(Object.entries(words).flatMap(([weight, some]) => some.split(' ').map((word) => [word, Number(weight)])))

/** Each Chinese sign of a text, and each two that stand side by side. */
export const pairsOf = (text: string): string[] => {
  const runs = plainWriting(text).match(/[\u4e00-\u9fa5]+/g) ?? []
  return [...new Set(runs.flatMap((run) => [...run].flatMap((sign, at) => [sign, run.slice(at, at + 2)])))]
}
