import { deepFreeze } from '../basics/frozen-rules'

/** Slices of at most `size` characters; a surrogate pair is never split. */
export const splitUtf16Chunks = (text: string, size: number): string[] => {
  if (size <= 1) throw new Error('chunk size must be > 1')
  const chunks: string[] = []
  for (let start = 0; start < text.length; ) {
    let end = Math.min(start + size, text.length)
    const last = text.charCodeAt(end - 1)
    if (end < text.length && last >= 0xd800 && last <= 0xdbff) end -= 1
    chunks.push(text.slice(start, end))
    start = end
  }
  return chunks
}

/** Slices that are whole groups of four characters, so that each can be decoded alone. */
export const splitBase64Chunks = (text: string, size: number): string[] => {
  const step = Math.max(4, Math.floor(size / 4) * 4)
  const chunks: string[] = []
  for (let start = 0; start < text.length; start += step) chunks.push(text.slice(start, start + step))
  return chunks
}

/** Counted by hand: in a web view that is much quicker than to encode the text. */
export const utf8ByteLength = (text: string): number => {
  let bytes = 0
  for (let at = 0; at < text.length; at += 1) {
    const unit = text.charCodeAt(at)
    if (unit < 0x80) bytes += 1
    else if (unit < 0x800) bytes += 2
    else if (unit >= 0xd800 && unit <= 0xdbff && (text.charCodeAt(at + 1) & 0xfc00) === 0xdc00) {
      bytes += 4
      at += 1
    } else bytes += 3
  }
  return bytes
}

/** The length and two hashes of the text. */
export const textFingerprint = (text: string): string => {
  let h1 = 0x811c9dc5
  let h2 = 0x01000193
  for (let at = 0; at < text.length; at += 1) {
    const unit = text.charCodeAt(at)
    h1 = Math.imul(h1 ^ unit, 0x01000193)
    h2 = Math.imul(h2 + unit, 0x85ebca77) ^ (h2 >>> 13)
  }
  return `${text.length}:${(h1 >>> 0).toString(16)}:${(h2 >>> 0).toString(16)}`
}

/**
 * So many messages become text at a time: one odd element among 100,000 would make the browser take thrice as long
 * for them all, and it makes room for a short text much sooner than for a long one.
 */
const AT_A_TIME = 100

/** Old web views leave halves of emoji bare in JSON. No file can hold those, so nothing would ever be saved again. */
const withoutHalves = (text: string): string =>
  JSON.stringify('\ud800').length > 3
    ? text
    : text.replace(/[\ud800-\udbff][\udc00-\udfff]|[\ud800-\udfff]/g, (match) =>
        match.length === 2 ? match : `\\u${match.charCodeAt(0).toString(16)}`,
      )

export const jsonText = (value: object): string => withoutHalves(JSON.stringify(value))

/**
 * The record's JSON text as of now, letter for letter, in pieces that follow one another. The messages, which never
 * change, become text only when their piece is reached: whoever goes through them can let the page draw meanwhile.
 */
export const recordPieces = (record: object): Iterable<string> => {
  const fields = Object.entries(record)
  const at = fields.findIndex(([key, value]) => key === 'messages' && Array.isArray(value))
  if (at < 0) return [jsonText(record)]
  const messages: unknown[] = fields[at]![1]
  const before = jsonText(Object.fromEntries(fields.slice(0, at))).slice(0, -1)
  const after = jsonText(Object.fromEntries(fields.slice(at + 1))).slice(1)
  return {
    *[Symbol.iterator]() {
      yield `${before}${at ? ',' : ''}"messages":[`
      for (let from = 0; from < messages.length; from += AT_A_TIME) {
        const text = jsonText(deepFreeze(messages.slice(from, from + AT_A_TIME)))
        yield (from ? ',' : '') + text.slice(1, -1)
      }
      yield `]${after === '}' ? '' : ','}${after}`
    },
  }
}

/** Joining the pieces once spares copies of many megabytes. */
export const recordText = (record: object): string => Array.from(recordPieces(record)).join('')

export const safeFileName = (key: string): string => key.replace(/[^A-Za-z0-9._-]/g, '_')

export const base64ToBytes = (base64: string): Uint8Array<ArrayBuffer> => {
  const { fromBase64 } = Uint8Array as { fromBase64?(text: string): Uint8Array<ArrayBuffer> }
  if (fromBase64) return fromBase64(base64)
  const binary = atob(base64)
  const bytes = new Uint8Array(binary.length)
  for (let at = 0; at < binary.length; at += 1) bytes[at] = binary.charCodeAt(at)
  return bytes
}
