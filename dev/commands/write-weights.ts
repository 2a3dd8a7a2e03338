import { FIRST_SIGN, HEAVIEST } from '#src/relations/minors/minor-sum-rules'

const FURTHEST = 2 * HEAVIEST
const signOf = (value: number): string => String.fromCharCode(FIRST_SIGN + value)
/** A weight of 0, so far away as one sign can tell. */
const FURTHER = signOf(FURTHEST) + signOf(HEAVIEST)

/** The weight of each place, as `minor-sum-rules.ts` reads them. */
export const writeWeights = (weights: Map<number, number>): string => {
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
