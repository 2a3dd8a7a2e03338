import { exchangeTexts } from '#src/runtime/basics/exchange-rules'
import { parseBackup } from './snapshot-rules'

const SLICE_BYTES = 4 * 1024 * 1024

/** Shorter ones may stay in the text. */
const LONG_BYTES = 10_240

const [QUOTE, BACKSLASH, MEDIA] = [0x22, 0x5c, '"data:']

/** Begins what stands in the text for a picture or voice that was set aside. Nobody can type it. */
const MARK = '\0'

const join = (one: Uint8Array, other: Uint8Array) => {
  const bytes = new Uint8Array(one.length + other.length)
  bytes.set(one)
  bytes.set(other, one.length)
  return bytes
}

/**
 * What the JSON of a backup holds. Nearly all of such a file is pictures, and a phone has no room for them in one text
 * and once more beside it: so each is set aside as it is read.
 */
export const readBackupFile = async (file: Blob, onProgress?: (share: number) => unknown): Promise<unknown> => {
  const texts: string[] = []
  const media: string[] = []
  let bytes = new Uint8Array()
  const read = (from: number, to?: number) => new TextDecoder().decode(bytes.subarray(from, to))
  const isEscaped = (quote: number) => bytes[quote - 1] === BACKSLASH

  for (let at = 0; at < file.size; at += SLICE_BYTES) {
    const slice = await new Response(file.slice(at, at + SLICE_BYTES)).arrayBuffer().catch(() => {
      throw new Error('读不出这个文件，请重新选择')
    })
    bytes = join(bytes, new Uint8Array(slice))
    let done = 0
    let open = bytes.indexOf(QUOTE)
    let close = bytes.indexOf(QUOTE, open + 1)
    while (close > open) {
      if (close - open > LONG_BYTES && !isEscaped(open) && read(open, open + MEDIA.length) === MEDIA) {
        texts.push(read(done, open), JSON.stringify(`${MARK}${media.length}`))
        done = close + 1
        media.push(parseBackup(read(open, done)) as string)
      }
      open = close
      close = bytes.indexOf(QUOTE, open + 1)
    }
    // What the last quote opens may go on in the next slice.
    const end = Math.max(done, isEscaped(open) ? open - 1 : open)
    texts.push(read(done, end))
    bytes = bytes.slice(end)
    await onProgress?.(Math.min(1, (at + SLICE_BYTES) / file.size))
  }
  texts.push(read(0))

  return exchangeTexts(parseBackup(texts.join('')), (text) =>
    text.startsWith(MARK) ? (media[Number(text.slice(MARK.length))] ?? text) : text,
  )
}
