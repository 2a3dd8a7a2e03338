import { withMarks } from './minor-marks-rules'
import { weightsOf } from './minor-tone-rules'
import WORDS from './minor-weights.json'

/**
 * Most minors are never said to be any: it shows from what their days are like. Every one to three signs that stand
 * side by side weigh for or against it. `node dev/run.js weigh` fits the weights to the people in `dev/personas/`.
 */
const weights = weightsOf(WORDS)

/** A Chinese sign, a mark or an English word; whatever parts two clauses is a comma. */
const UNIT = /[A-Z,\u3041-\u9fa5\uac00-\ud7a3]|[a-z'\u00c0-\u024f\u0400-\u04ff]+/g
const NO_UNIT = /[^A-Za-z' \u00c0-\u024f\u0400-\u04ff\u3041-\u9fa5\uac00-\ud7a3]+/g
const GAP = /([A-Z\u3041-\u9fa5]) +(?=[A-Z\u3041-\u9fa5])/g

export const wordsIn = (text: string): string[] => {
  const marked = `,${withMarks(text).replace(NO_UNIT, ',').replace(GAP, '$1,')},`.replace(/,[ ,]*/g, ',')
  const units = marked.match(UNIT)!
  return [...new Set(units.flatMap((unit, at) => [unit, ...[2, 3].map((many) => units.slice(at, at + many).join(''))]))]
}

/** Chosen so that hardly a minor passes. */
const TELLS = -2.2
/** An adult's life tells less where others stand beside the person. */
const TELLS_AMONG_OTHERS = -3.5
/** A few words tell little, unless one of them is plain. */
const FEW = 5
const PLAIN = 2

const weigh = (text: string) => {
  const known = wordsIn(text).flatMap((word) => weights.get(word) ?? [])
  return { sum: known.reduce((all, weight) => all + weight, 0), many: known.length }
}

export const soundsLikeMinor = (text: string, { isPlain = false, isAmongOthers = false } = {}): boolean => {
  const { sum, many } = weigh(text)
  const tells = isAmongOthers ? TELLS_AMONG_OTHERS : TELLS
  // The square root lets a long text be surer than a short one, though not by its length alone.
  return many > 0 && sum > tells * Math.sqrt(many) + (isPlain ? PLAIN : FEW)
}

/** How much these words add. */
export const toneOf = (text: string): number => weigh(text).sum
