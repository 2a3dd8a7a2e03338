import { writeFileSync } from 'node:fs'
import { FIRST_SIGN, HEAVIEST } from '#src/relations/minors/minor-sum-rules'

/** The weights of places, as whole numbers. A few words may weigh more than can be written. */
export const wholeWeights = (weights: [place: number, weight: number][]): Map<number, number> => {
  const sizes = weights.map(([, weight]) => Math.abs(weight)).sort((one, other) => other - one)
  const whole = (weight: number) =>
    Math.round(Math.max(-HEAVIEST, Math.min(HEAVIEST, (HEAVIEST / sizes[20]!) * weight)))
  return new Map(weights.flatMap(([place, weight]) => (whole(weight) ? [[place, whole(weight)]] : [])))
}

const FURTHEST = 2 * HEAVIEST
const signOf = (value: number): string => String.fromCharCode(FIRST_SIGN + value)
/** A weight of 0, so far away as one sign can tell. */
const FURTHER = signOf(FURTHEST) + signOf(HEAVIEST)

/** The weight of each place, as `minor-sum-rules.ts` reads them. */
const writtenWeights = (weights: Map<number, number>): string => {
  let next = 0
  return [...weights]
    .sort(([one], [other]) => one - other)
    .map(([place, weight]) => {
      const passed = place - next
      next = place + 1
      return FURTHER.repeat(passed / (FURTHEST + 1)) + signOf(passed % (FURTHEST + 1)) + signOf(HEAVIEST + weight)
    })
    .join('')
}

export const writeWeights = (file: string, weights: Map<number, number>): void => {
  writeFileSync(file, `${JSON.stringify(writtenWeights(weights).match(/.{1,116}/g), null, 2)}\n`)
  console.log(`${file}: ${weights.size} words`)
}
