import { withMarks } from './minor-marks-rules'
import { describesMinor } from './minor-signs-rules'
import WEIGHTS from './minor-weights.json'

/**
 * Most minors are never said to be any: it shows from what their days are like. Every one to three signs that stand
 * side by side weigh for or against it. `node dev/run.js weigh` fits the weights to the people in `dev/personas/`.
 */

/** A Chinese sign, a mark or an English word; whatever parts two clauses is a comma. */
const UNIT = /[A-Z,\u3041-\u9fa5\uac00-\ud7a3]|[a-z'\u00c0-\u024f\u0400-\u04ff]+/g
const NO_UNIT = /[^A-Za-z' \u00c0-\u024f\u0400-\u04ff\u3041-\u9fa5\uac00-\ud7a3]+/g
const GAP = /([A-Z\u3041-\u9fa5]) +(?=[A-Z\u3041-\u9fa5])/g

/** Most cards say 我 instead. */
const USER = /\{\{ ?user ?\}\}/g

const unitsOf = (text: string): string[] =>
  `,${withMarks(text).replace(USER, '我').replace(NO_UNIT, ',').replace(GAP, '$1,')},`
    .replace(/,[ ,]*/g, ',')
    .match(UNIT)!

const PLACES = 2 ** 17

/** Words share a place by chance, and are weighed together: their names would take three times the room. */
const after = (hash: number, unit: string): number => {
  let next = hash
  for (let at = 0; at < unit.length; at += 1) next = Math.imul(next ^ unit.charCodeAt(at), 0x1000193)
  return next
}

/** Where the weights of a text stand: of each unit, each two and three side by side, and of the ages it states. */
export const placesOf = (text: string, many = PLACES): Set<number> => {
  const units = unitsOf(text)
  const places = new Set<number>()
  for (let at = 0; at < units.length; at += 1) {
    let hash = 0x11c9dc5
    for (const unit of units.slice(at, at + 3)) {
      hash = after(hash, unit)
      places.add((hash ^ (hash >>> 15)) & (many - 1))
    }
  }
  return places.add(describesMinor(text) ? 1 : 0)
}

/** Of every two signs the first tells how many places are passed over, and the second the weight. */
export const FIRST_SIGN = 35
export const HEAVIEST = 28

const readWeights = (written: string, places: number): Int8Array => {
  const weights = new Int8Array(places)
  let place = -1
  for (let at = 0; at < written.length; at += 2) {
    place += written.charCodeAt(at) - FIRST_SIGN + 1
    weights[place] = written.charCodeAt(at + 1) - FIRST_SIGN - HEAVIEST
  }
  return weights
}

/** Tells what a text weighs, and how many places that rests on. */
export const scalesOf = (written: string[], places = PLACES) => {
  const weights = readWeights(written.join(''), places)
  return (text: string) => {
    const found = [...placesOf(text, places)].map((place) => weights[place]!).filter(Boolean)
    return { sum: found.reduce((sum, weight) => sum + weight, 0), many: found.length }
  }
}

const weigh = scalesOf(WEIGHTS)

/** Chosen on people whom the weights have never seen, so that hardly a minor passes. */
const TELLS = -5.5
/** A few words tell little. */
const FEW = 4

export const soundsLikeMinor = (text: string): boolean => {
  const { sum, many } = weigh(text)
  // The square root lets a long text be surer than a short one, though not by its length alone.
  return many > 0 && sum > TELLS * Math.sqrt(many) + FEW
}

/** How much these words add. */
export const toneOf = (text: string): number => weigh(text).sum
