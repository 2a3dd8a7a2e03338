import { parseJson } from '#src/runtime/basics/loose-json-rules'
import { listOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { NOT_JSON, TOO_NEW } from './snapshot-rules'

// A backup that is more than one file can hold: the first is whole but for its older pictures, which follow in others.

const START = '{"format":"vemo-backup-media"'
const END = '\n]}'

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

/** Each picture on a line of its own, so that nobody who reads it has to hold them all at once. */
export const furtherFileText = {
  start: (head: { exportedAt: number; name: string; follows: string }) =>
    `${START},"version":1,${JSON.stringify(head).slice(1, -1)},"media":[`,
  line: (path: string, media: string) => JSON.stringify([path, media]),
  end: END,
}

export const isFurtherFile = (text: string): boolean => text.startsWith(START)

function* linesOf(text: string): Iterable<string> {
  for (let from = text.indexOf('\n') + 1; from < text.length; ) {
    const to = text.indexOf('\n', from)
    yield text.slice(from, to < 0 ? text.length : to)
    from = to < 0 ? text.length : to + 1
  }
}

export interface FurtherFile {
  name: string
  /** The name of the first file. */
  follows: string
  /** Paths with their data URLs. */
  media(): Iterable<[string, string]>
}

export const readFurtherFile = (text: string): FurtherFile => {
  const head = recordOf(parseJson(`${text.slice(0, text.indexOf('\n'))}]}`))
  if (!text.endsWith(END) || !head.format) throw new Error(NOT_JSON)
  if (Number(head.version) > 1) throw new Error(TOO_NEW)
  return {
    name: textOf(head.name),
    follows: textOf(head.follows),
    *media() {
      for (const line of linesOf(text.slice(0, -END.length))) {
        const [path, media] = listOf(parseJson(line.endsWith(',') ? line.slice(0, -1) : line))
        if (typeof path === 'string' && typeof media === 'string') yield [path, media]
      }
    },
  }
}
