/** 32-bit FNV-1a over the text's 16-bit units. */
const fnv1a = (text: string): number => {
  let hash = 2_166_136_261
  for (let at = 0; at < text.length; at += 1) hash = Math.imul(hash ^ text.charCodeAt(at), 16_777_619)
  return hash >>> 0
}

/** Eight hex digits. */
export const fnv1aHex = (text: string): string => fnv1a(text).toString(16).padStart(8, '0')

/** From 0 to 1, always the same for a text. */
export const hashUnit = (text: string): number => fnv1a(text) / 0xffffffff
