import { DATA_FOLDER } from '#src/platform/folders'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import { MEDIA_PATH } from '#src/runtime/storage/media/media-rules'
import { type ChatArchive, exportFileStamp } from './archive-rules'
import { type ExportedFile, type ShareOptions, shareFiles, type Write, writeExportFile } from './export-file'
import { furtherFileText, type StoredMedia, shareOut } from './further-file-rules'
import { buildMarkdown } from './markdown-rules'
import { MAX_BACKUP_BYTES, makeSnapshot } from './snapshot-rules'
import { roomBeside, textFor } from './snapshot-text-rules'

export interface FullExport extends ExportedFile {
  /** The names of further files, with the pictures and voices that had no room in the first. */
  followedBy: string[]
  /** Pictures and voices that are in none of the files: unreadable, or there was no room to write them. */
  missingMedia: number
}

export interface ReadableExport extends ExportedFile {
  counts: ChatArchive['counts']
}

export interface ExportOptions extends ShareOptions {
  /** Counts pictures and voices. */
  onProgress?(progress: { done: number; total: number }): void
  maxBytes?: number
}

/** What else a file has to hold: the names of the others, or its own head. */
const ROOM_FOR_NAMES = 4000

/** As a data URL; 0 for what cannot be read. */
const lengthOf = (rt: Runtime, path: string): Promise<number> =>
  rt.phone.plugins.Filesystem.stat({ path, directory: DATA_FOLDER }).then(
    ({ size }) => 30 + 4 * Math.ceil(size / 3),
    () => 0,
  )

/** In the order in which the records first name them. */
const weigh = async (rt: Runtime, paths: string[], taken: Map<string, string>): Promise<StoredMedia[]> => {
  const media = new Map<string, StoredMedia>()
  for (const path of paths) {
    const known = media.get(path)
    const size = known?.size ?? taken.get(path)?.length ?? (await lengthOf(rt, path))
    media.set(path, { path, size, times: (known?.times ?? 0) + 1 })
  }
  return Array.from(media.values())
}

type Load = (path: string) => Promise<string>

const fillFurther =
  (head: Parameters<typeof furtherFileText.start>[0], paths: string[], load: Load) =>
  async (write: Write): Promise<void> => {
    await write(furtherFileText.start(head))
    let between = '\n'
    for (const path of paths) {
      const media = await load(path)
      if (!media) continue
      await write(between + furtherFileText.line(path, media))
      between = ',\n'
    }
    await write(furtherFileText.end)
  }

/**
 * The records name files of this phone. Wherever the text does, the file itself takes the place of its path,
 * one at a time: all of them together would not fit into a phone's memory. What has no room follows in further files.
 */
export const exportSnapshot = async (
  rt: Runtime,
  { onProgress, onInsideApp, maxBytes = MAX_BACKUP_BYTES }: ExportOptions = {},
): Promise<FullExport> => {
  const data = await rt.backup.readAppData()
  const now = rt.phone.clock.now()
  const { text, taken } = textFor(makeSnapshot(data, now), maxBytes)

  // Texts at the even places, paths at the odd ones.
  const parts = text.split(new RegExp(`"(${MEDIA_PATH})"`))
  const paths = parts.filter((_, at) => at % 2 === 1)
  const media = await weigh(rt, paths, taken)
  const missing = new Set(media.filter(({ size }) => !size).map(({ path }) => path))
  const room = maxBytes - ROOM_FOR_NAMES
  const [first = [], ...others] = shareOut(
    media.filter(({ size }) => size),
    roomBeside(text, room),
    room,
  )

  const inFirst = new Set(first)
  const total = paths.filter((path) => inFirst.has(path)).length + others.flat().length
  let done = 0
  const load: Load = async (path) => {
    // Some phones break base64 into lines, which no JSON text may hold.
    const found = taken.get(path) ?? (await rt.chatMedia.loadChatMedia(path)).replace(/\s/g, '')
    if (!found) missing.add(path)
    onProgress?.({ done: ++done, total })
    return found
  }

  const name = `vemo-备份-${exportFileStamp(now)}`
  const follows = `${name}.json`
  const names = others.map((_, at) => `${name}-${at + 2}.json`)
  const whole = await writeExportFile(rt, follows, async (write) => {
    const [start = ''] = parts
    await write(names.length ? `{"followedBy":${JSON.stringify(names)},${start.slice(1)}` : start)
    for (let at = 1; at < parts.length; at += 2) {
      const path = parts[at]!
      await write(`"${(inFirst.has(path) && (await load(path))) || path}"${parts[at + 1]}`)
    }
  })
  const files = [whole]
  try {
    for (const [at, filename] of names.entries()) {
      const fill = fillFurther({ exportedAt: now, name: filename, follows }, others[at]!, load)
      files.push(await writeExportFile(rt, filename, fill))
    }
  } catch (error) {
    // Most likely the phone is full. What is written is worth having.
    console.warn('[backup]', error)
    for (const path of others.slice(files.length - 1).flat()) missing.add(path)
  }

  const outcome = await shareFiles(rt, 'vemo 完整备份（可还原）', files, { onInsideApp })
  if (!outcome.insideApp) {
    await logFailure('[backup]', () =>
      rt.backup.saveBackupConfig({ lastLocalExportAt: rt.phone.clock.now(), lastLocalExportPath: whole.path }),
    )
  }
  return {
    ...whole,
    ...outcome,
    bytes: files.reduce((sum, { bytes }) => sum + bytes, 0),
    followedBy: files.slice(1).map(({ filename }) => filename),
    missingMedia: missing.size,
  }
}

export const exportReadable = async (rt: Runtime, options: ShareOptions = {}): Promise<ReadableExport> => {
  const archive = rt.backup.buildArchive(await rt.backup.readAppData())
  const filename = `vemo-聊天记录-${exportFileStamp(archive.generatedAt)}.md`
  const file = await writeExportFile(rt, filename, (write) => write(buildMarkdown(archive)))
  const outcome = await shareFiles(rt, 'vemo 聊天记录（可读）', [file], options)
  return { ...file, ...outcome, counts: archive.counts }
}
