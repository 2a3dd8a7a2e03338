import { fnv1a32 } from '#src/runtime/basics/text-rules'

/** From 0 up to 1, always the same for the same seed and key. */
export const seededFraction = (seed: string, key: string): number => fnv1a32(`${seed}:${key}`) / 2 ** 32

export const seededId = (prefix: string, text: string): string => `${prefix}_${fnv1a32(text).toString(36)}`

/** One of the list, always the same for the same seed and key. */
export const seededPick = <Item>(seed: string, key: string, items: readonly Item[]): Item =>
  items[Math.floor(seededFraction(seed, key) * items.length)]!
