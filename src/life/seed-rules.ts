/** 32-bit FNV-1a over the text's UTF-16 units. */
export const fnv1a32 = (text: string): number => {
  let hash = 2166136261
  for (let at = 0; at < text.length; at += 1) hash = Math.imul(hash ^ text.charCodeAt(at), 16777619)
  return hash >>> 0
}

/** From 0 up to 1, always the same for the same seed and key. */
export const seededFraction = (seed: string, key: string): number => fnv1a32(`${seed}:${key}`) / 2 ** 32

export const seededId = (prefix: string, text: string): string => `${prefix}_${fnv1a32(text).toString(36)}`

/** One of the list, always the same for the same seed and key. */
export const seededPick = <Item>(seed: string, key: string, items: readonly Item[]): Item =>
  items[Math.floor(seededFraction(seed, key) * items.length)]!
