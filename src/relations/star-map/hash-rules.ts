import { fnv1a32 } from '#src/runtime/basics/text-rules'

/** Eight hex digits. */
export const fnv1aHex = (text: string): string => fnv1a32(text).toString(16).padStart(8, '0')

/** From 0 to 1, always the same for a text. */
export const hashUnit = (text: string): number => fnv1a32(text) / 0xffffffff
