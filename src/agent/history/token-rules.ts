const countUnits = (text: string, matches: (unit: number) => boolean): number => {
  let count = 0
  for (let at = 0; at < text.length; at++) if (matches(text.charCodeAt(at))) count++
  return count
}

const isHan = (unit: number): boolean => unit >= 0x3400 && unit <= 0x9fff
const isCompatibilityHan = (unit: number): boolean => unit >= 0xf900 && unit <= 0xfaff

/** The estimate by which the history window is cut. */
export const estimateTokens = (text = ''): number => {
  const han = countUnits(text, (unit) => isHan(unit) || isCompatibilityHan(unit))
  return han + Math.ceil((text.length - han) / 4) + 8
}

/** The more careful estimate, for texts that must fit into a model's context. */
export const estimateContextTokens = (text = ''): number => {
  const han = countUnits(text, isHan)
  return han + Math.ceil((text.length - han) / 3) + 12
}
