/**
 * Exchanges texts wherever they stand in plain data; those of a list bear the list's own name. What holds none
 * that changes is answered as it is, not copied.
 */
export const exchangeTexts = <Value>(
  value: Value,
  exchange: (text: string, field: string) => string,
  field = '',
): Value => {
  if (typeof value === 'string') return exchange(value, field) as Value
  if (typeof value !== 'object' || value === null) return value
  let changed: Value | undefined
  for (const key of Object.keys(value) as (keyof Value)[]) {
    const inner = exchangeTexts(value[key], exchange, Array.isArray(value) ? field : String(key))
    if (inner === value[key]) continue
    changed ??= (Array.isArray(value) ? value.slice() : { ...value }) as Value
    changed[key] = inner
  }
  return changed ?? value
}
