const jsonCopy = <T>(value: T): T => (value === undefined ? value : JSON.parse(JSON.stringify(value)))

/** A deep copy of plain data. Old web views have no structured clone, and it refuses functions. */
export const deepClone = <T>(value: T): T => {
  if (typeof structuredClone !== 'function') return jsonCopy(value)
  try {
    return structuredClone(value)
  } catch {
    return jsonCopy(value)
  }
}
