export interface Example {
  isMinor: boolean
  words: Int32Array
  /** How much of each word it holds. */
  shares: Float64Array
}

/** `calm` keeps the weights small, so that no word is believed for the few people who used it. */
export interface Pace {
  steps: number
  rate: number
  calm: number
}

/** A logistic regression. The same people give the same weights each time. */
export const fitWeights = (examples: Example[], count: number, { steps, rate, calm }: Pace): Float64Array => {
  const weights = new Float64Array(count)
  const slope = new Float64Array(count)
  const pace = new Float64Array(count)
  const scale = new Float64Array(count)
  for (let step = 1; step <= steps; step += 1) {
    for (let word = 0; word < count; word += 1) slope[word] = (calm * weights[word]!) / examples.length
    for (const { words, shares, isMinor } of examples) {
      let sum = 0
      for (let at = 0; at < words.length; at += 1) sum += weights[words[at]!]! * shares[at]!
      const error = (1 / (1 + Math.exp(-sum)) - Number(isMinor)) / examples.length
      for (let at = 0; at < words.length; at += 1) slope[words[at]!]! += error * shares[at]!
    }
    for (let word = 0; word < count; word += 1) {
      const change = slope[word]!
      pace[word] = 0.9 * pace[word]! + 0.1 * change
      scale[word] = 0.999 * scale[word]! + 0.001 * change ** 2
      const ahead = pace[word]! / (1 - 0.9 ** step)
      weights[word]! -= (rate * ahead) / (Math.sqrt(scale[word]! / (1 - 0.999 ** step)) + 1e-8)
    }
  }
  return weights
}
