import { CHAT_MEDIA_DIR, mediaExtension } from '#src/runtime/storage/media/media-rules'
import { recordPieces, utf8ByteLength } from '#src/runtime/storage/text-rules'
import { exchangeMedia } from './media-exchange-rules'
import type { BackupSnapshot } from './snapshot-rules'

const snapshotPieces = function* ({ db, settings, ...head }: BackupSnapshot): Iterable<string> {
  yield `${JSON.stringify(head).slice(0, -1)},"db":`
  yield* recordPieces(db)
  yield ',"settings":'
  yield* recordPieces(settings)
  yield '}'
}

export const snapshotText = (snapshot: BackupSnapshot): string => Array.from(snapshotPieces(snapshot)).join('')

/** Counting the bytes of years of talk takes a while: far from the limit, the most it can be will do. */
export const roomBeside = (text: string, maxBytes: number): number =>
  maxBytes - (text.length * 3 < maxBytes / 4 ? text.length * 3 : utf8ByteLength(text))

/** Nothing when it would be longer than a file may be, which can be longer than any text. */
const textWithin = (snapshot: BackupSnapshot, maxBytes: number): string | undefined => {
  const pieces: string[] = []
  let length = 0
  for (const piece of snapshotPieces(snapshot)) {
    pieces.push(piece)
    length += piece.length
    if (length > maxBytes) return undefined
  }
  const text = pieces.join('')
  return roomBeside(text, maxBytes) < 0 ? undefined : text
}

/**
 * The text of a backup without the pictures that are files. Years of those that lie in the records themselves, as
 * a browser keeps them, are too much for one text: they are then taken out, and paths stand in their places.
 */
export const textFor = (snapshot: BackupSnapshot, maxBytes: number): { text: string; taken: Map<string, string> } => {
  const whole = textWithin(snapshot, maxBytes)
  if (whole !== undefined) return { text: whole, taken: new Map() }
  const paths = new Map<string, string>()
  const records = exchangeMedia(snapshot, (media) => {
    const name = `media_${snapshot.exportedAt}_${paths.size}.${mediaExtension(media.slice(0, media.indexOf(',')))}`
    const path = paths.get(media) ?? `${CHAT_MEDIA_DIR}/${name}`
    paths.set(media, path)
    return path
  })
  const text = textWithin({ ...snapshot, ...records }, maxBytes)
  if (text === undefined) throw new Error('数据太多，备份文件会大到无法导入，所以没有导出')
  return { text, taken: new Map(Array.from(paths, ([media, path]) => [path, media])) }
}
