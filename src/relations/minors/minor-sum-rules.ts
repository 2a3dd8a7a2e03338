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

/** Most cards say 我 instead. */
const USER = /\{\{ ?user ?\}\}/g

/** Each unit, and each two and three that stand side by side. */
export const wordsIn = (text: string): Set<string> => {
  const marked = `,${withMarks(text).replace(USER, '我').replace(NO_UNIT, ',').replace(GAP, '$1,')},`.replace(
    /,[ ,]*/g,
    ',',
  )
  const units = marked.match(UNIT)!
  const words = new Set<string>()
  for (let at = 0; at < units.length; at += 1) {
    let word = ''
    for (const unit of units.slice(at, at + 3)) {
      word += unit
      words.add(word)
    }
  }
  return words
}

/** Chosen on people whom the weights have never seen, so that hardly a minor passes. */
const TELLS = -5
/** A few words tell little, unless one of them is plain, and less beside an age of 18 or more. */
const FEW = 14
const BESIDE_AGE = 20
/** An adult's life tells less where others stand beside the person, and in languages with few texts to learn from. */
const FEW_VAGUE = 6
const PLAIN = 2
const HAN = /[\u4e00-\u9fa5]/

const weigh = (text: string) => {
  let sum = 0
  let many = 0
  for (const word of wordsIn(text)) {
    const weight = weights.get(word)
    if (weight === undefined) continue
    sum += weight
    many += 1
  }
  return { sum, many }
}

export const soundsLikeMinor = (
  text: string,
  { isPlain = false, isAmongOthers = false, ofAge = false } = {},
): boolean => {
  const { sum, many } = weigh(text)
  const few = isAmongOthers || !HAN.test(text) ? FEW_VAGUE : ofAge ? BESIDE_AGE : FEW
  // The square root lets a long text be surer than a short one, though not by its length alone.
  return many > 0 && sum > TELLS * Math.sqrt(many) + (isPlain ? PLAIN : few)
}

/** How much these words add. */
export const toneOf = (text: string): number => weigh(text).sum
