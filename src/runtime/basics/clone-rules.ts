/** A deep copy of plain data. Several times faster than the web view's own structured clone, which old ones lack. */
export const deepClone = <T>(value: T): T => {
  if (Array.isArray(value)) return value.map(deepClone) as T
  if (typeof value !== 'object' || value === null) return value
  const copy = { ...value }
  for (const key in copy) copy[key] = deepClone(copy[key])
  return copy
}
