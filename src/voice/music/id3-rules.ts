export interface SongTags {
  title?: string
  artist?: string
  lyrics?: string
  coverBlob?: Blob
}

const HEADER_BYTES = 10
const UNSYNCHRONISED = 0x80
const EXTENDED = 0x40
const ENCODINGS = ['windows-1252', 'utf-16', 'utf-16be']
/** Common Chinese characters of the older national encoding, taken for Latin letters: 晚风 looks like Íí·ç. */
const CHINESE_AS_LATIN = /[\xb0-\xd7][\xa1-\xfe]/
const COVER_TYPES = ['image/jpeg', 'image/png', 'image/webp']

/** Four bytes of a size; a synchsafe one uses seven bits of each. */
const sizeAt = (bytes: Uint8Array, at: number, synchsafe: boolean): number =>
  bytes.subarray(at, at + 4).reduce((size, byte) => (synchsafe ? size * 128 + (byte & 127) : size * 256 + byte), 0)

const lettersAt = (bytes: Uint8Array, at: number, count: number): string =>
  String.fromCharCode(...bytes.subarray(at, at + count))

const decode = (bytes: Uint8Array, encoding: number): string => {
  // The decoder for "utf-16" does not follow a byte order mark.
  const isBigEndian = encoding === 1 && bytes[0] === 0xfe && bytes[1] === 0xff
  const label = isBigEndian ? 'utf-16be' : (ENCODINGS[encoding] ?? 'utf-8')
  try {
    const text = new TextDecoder(label).decode(bytes)
    const isChinese = encoding === 0 && CHINESE_AS_LATIN.test(text)
    return (isChinese ? new TextDecoder('gb18030').decode(bytes) : text).replace(/\0/g, '').trim()
  } catch {
    return ''
  }
}

/** The text up to its terminator, and what follows it. */
const splitField = (bytes: Uint8Array, encoding: number): [field: Uint8Array, rest: Uint8Array] => {
  const width = encoding === 1 || encoding === 2 ? 2 : 1
  let end = 0
  while (end < bytes.length && (bytes[end] || bytes[end + width - 1])) end += width
  return [bytes.subarray(0, end), bytes.subarray(end + width)]
}

const readCover = (body: Uint8Array, encoding: number): SongTags => {
  const [named, rest] = splitField(body, 0)
  const type = decode(named, 0)
  const [, picture] = splitField(rest.subarray(1), encoding)
  return COVER_TYPES.includes(type) ? { coverBlob: new Blob([picture.slice()], { type }) } : {}
}

const FRAMES: Record<string, (body: Uint8Array, encoding: number) => SongTags> = {
  TIT2: (body, encoding) => ({ title: decode(body, encoding) }),
  TPE1: (body, encoding) => ({ artist: decode(body, encoding) }),
  USLT: (body, encoding) => ({ lyrics: decode(splitField(body.subarray(3), encoding)[1], encoding) }),
  APIC: readCover,
}

/** The ID3 tag of version 2.3 or 2.4 at the start of a file. Whatever the bytes are, it answers what it could read. */
export const parseId3Tags = (start: Uint8Array): SongTags => {
  const [, , , version, , flags = 0] = start
  if (lettersAt(start, 0, 3) !== 'ID3' || (version !== 3 && version !== 4) || flags & UNSYNCHRONISED) return {}
  const synchsafe = version === 4
  const tag = start.subarray(0, HEADER_BYTES + sizeAt(start, 6, true))
  const tags: SongTags = {}
  let at = HEADER_BYTES
  if (flags & EXTENDED) at += sizeAt(tag, at, synchsafe) + (synchsafe ? 0 : 4)
  while (at + HEADER_BYTES < tag.length) {
    const id = lettersAt(tag, at, 4)
    const size = sizeAt(tag, at + 4, synchsafe)
    const body = at + HEADER_BYTES
    if (!/^[A-Z0-9]{4}$/.test(id) || !size || body + size > tag.length) break
    const isPlain = tag[at + 9] === 0
    if (isPlain) Object.assign(tags, FRAMES[id]?.(tag.subarray(body + 1, body + size), tag[body]!))
    at = body + size
  }
  return tags
}
