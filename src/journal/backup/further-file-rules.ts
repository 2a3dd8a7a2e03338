import { listOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { TOO_NEW } from './snapshot-rules'

// A backup that is more than one file can hold: the first is whole but for its older pictures, which follow in others.

const FORMAT = 'vemo-backup-media'

const PATH_ROOM = 100

export interface StoredMedia {
  path: string
  /** Its length in a file. */
  size: number
  /** How often the records name it. */
  times: number
}

const madeAt = ({ path }: StoredMedia): number => Number(/media_(\d+)_/.exec(path)?.[1] ?? 0)

/**
 * What each file carries, the newest first; what comes later in the records counts as newer. In the first file
 * a picture lies wherever the records name it, in the others once.
 */
export const shareOut = (media: StoredMedia[], firstRoom: number, room: number): string[][] => {
  const newestFirst = media
    .map((one, at) => ({ ...one, at, madeAt: madeAt(one) }))
    .sort((a, b) => b.madeAt - a.madeAt || b.at - a.at)
  const files: string[][] = [[]]
  const needs = ({ size, times }: StoredMedia) => (size + PATH_ROOM) * (files.length === 1 ? times : 1)
  let left = firstRoom
  for (const one of newestFirst) {
    if (needs(one) > left) {
      files.push([])
      left = room
    }
    files[files.length - 1]!.push(one.path)
    left -= needs(one)
  }
  return files
}

export const furtherFileText = {
  start: (head: { exportedAt: number; name: string; follows: string }) =>
    `${JSON.stringify({ format: FORMAT, version: 1, ...head }).slice(0, -1)},"media":[`,
  line: (path: string, media: string) => JSON.stringify([path, media]),
  end: '\n]}',
}

export const isFurtherFile = (given: unknown): boolean => recordOf(given).format === FORMAT

export interface FurtherFile {
  name: string
  /** The name of the first file. */
  follows: string
  /** Paths with their data URLs. */
  media: [path: string, dataUrl: string][]
}

export const readFurtherFile = (given: unknown): FurtherFile => {
  const { version, name, follows, media } = recordOf(given)
  if (Number(version) > 1) throw new Error(TOO_NEW)
  return {
    name: textOf(name),
    follows: textOf(follows),
    media: listOf(media)
      .map(listOf)
      .map(([path, dataUrl]) => [textOf(path), textOf(dataUrl)]),
  }
}
