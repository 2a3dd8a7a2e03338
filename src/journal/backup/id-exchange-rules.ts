import { escapeRegExp } from '#src/runtime/basics/text-rules'

/** Fields that hold no ids, whatever they say: what people wrote, and which of the two spoke. */
const WITHOUT_IDS = ['content', 'text', 'role']

/** Neither sentences nor pictures. */
const mayHoldIds = (text: string): boolean => text.length < 300 && !/[^!-~]/.test(text)

/**
 * Exchanges ids wherever they stand: as texts, as keys, and within longer ones like "home:profile_1". They are never
 * found in a part of another word.
 */
export const exchangeIds = <Value>(value: Value, ids: Map<string, string>): Value => {
  // The longest first: "profile_1__2" begins with another id.
  const known = Array.from(ids.keys(), escapeRegExp).sort((a, b) => b.length - a.length)
  const within = new RegExp(`(^|[^A-Za-z0-9])(${known.join('|')})(?![A-Za-z0-9])`, 'g')
  const exchange = (text: string): string =>
    ids.get(text) ?? (mayHoldIds(text) ? text.replace(within, (_, before, id) => before + ids.get(id)) : text)

  /** The record itself and the elements of lists have names of fields as keys, and one may read like an id. */
  const exchangeIn = (inner: unknown, hasFields: boolean): unknown => {
    if (typeof inner === 'string') return exchange(inner)
    if (typeof inner !== 'object' || inner === null) return inner
    if (Array.isArray(inner)) return inner.map((item) => exchangeIn(item, true))
    return Object.fromEntries(
      Object.entries(inner).map(([key, field]) => [
        hasFields ? key : exchange(key),
        WITHOUT_IDS.includes(key) ? field : exchangeIn(field, false),
      ]),
    )
  }
  return exchangeIn(value, true) as Value
}
