import { DOCUMENTS_FOLDER, UTF8 } from '#src/platform/folders'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import { MEDIA_PATH } from '#src/runtime/storage/media/media-rules'
import { recordText, utf8ByteLength } from '#src/runtime/storage/text-rules'
import { type ChatArchive, exportFileStamp } from './archive-rules'
import { buildMarkdown } from './markdown-rules'
import { type BackupSnapshot, MAX_BACKUP_BYTES, makeSnapshot } from './snapshot-rules'

interface ExportedFile {
  path: string
  shared: boolean
  filename: string
  /** In characters. */
  bytes: number
}

export interface FullExport extends ExportedFile {
  /** Pictures and voices that are not in the file: unreadable, or more than an import could take. */
  missingMedia: number
}

export interface ReadableExport extends ExportedFile {
  counts: ChatArchive['counts']
}

export interface ExportOptions {
  /** Counts pictures and voices. */
  onProgress?(progress: { done: number; total: number }): void
  maxBytes?: number
}

type Write = (piece: string) => Promise<void>

/** Saves the text that `fill` writes piece by piece, and offers the file to other apps. */
const saveExportFile = async (
  rt: Runtime,
  filename: string,
  title: string,
  fill: (write: Write) => Promise<void>,
): Promise<ExportedFile> => {
  const pieces: string[] = []
  let bytes = 0
  let path = ''
  const keep: Write = async (piece) => void pieces.push(piece)
  const store: Write = async (data) => {
    const file = { path: filename, data, directory: DOCUMENTS_FOLDER, encoding: UTF8 }
    if (path) await rt.largeStore.appendLargeFile(file)
    else path = (await rt.largeStore.writeLargeFile(file)).uri
  }
  const onWeb = rt.phone.platform === 'web'
  await fill((piece) => {
    bytes += piece.length
    return onWeb ? keep(piece) : store(piece)
  })

  if (onWeb) {
    rt.phone.download(filename, pieces)
    return { path: filename, shared: false, filename, bytes }
  }
  const sharing = rt.phone.plugins.Share.share({ title, text: title, files: [path], dialogTitle: '把备份存到别处' })
  const shared = await sharing.then(
    () => true,
    () => false,
  )
  return { path, shared, filename, bytes }
}

export const snapshotText = ({ db, settings, ...head }: BackupSnapshot): string =>
  `${JSON.stringify(head).slice(0, -1)},"db":${recordText(db)},"settings":${recordText(settings)}}`

/** Counting the bytes of years of talk takes a while: far from the limit, the most it can be will do. */
const roomBeside = (text: string, maxBytes: number): number =>
  maxBytes - (text.length * 3 < maxBytes / 4 ? text.length * 3 : utf8ByteLength(text))

/**
 * The records name files of this phone. Wherever the text does, the file itself takes the place of its path,
 * one at a time: all of them together would not fit into a phone's memory.
 */
export const exportSnapshot = async (
  rt: Runtime,
  { onProgress, maxBytes = MAX_BACKUP_BYTES }: ExportOptions = {},
): Promise<FullExport> => {
  const data = await rt.backup.readAppData()
  const now = rt.phone.clock.now()
  const text = snapshotText(makeSnapshot(data, now))
  let room = roomBeside(text, maxBytes)
  if (room < 0) throw new Error('数据太多，备份文件会大到无法导入，所以没有导出')

  // Texts at the even places, paths at the odd ones.
  const parts = rt.phone.platform === 'web' ? [text] : text.split(new RegExp(`"(${MEDIA_PATH})"`))
  const missing = new Set<string>()
  const file = await saveExportFile(
    rt,
    `vemo-备份-${exportFileStamp(now)}.json`,
    'vemo 完整备份（可还原）',
    async (write) => {
      await write(parts[0]!)
      for (let at = 1; at < parts.length; at += 2) {
        const path = parts[at]!
        // Some phones break base64 into lines, which no JSON text may hold.
        const media = (await rt.chatMedia.loadChatMedia(path)).replace(/\s/g, '')
        const isCarried = media !== '' && media.length <= room
        if (isCarried) room -= media.length
        else missing.add(path)
        await write(`"${isCarried ? media : path}"${parts[at + 1]}`)
        onProgress?.({ done: (at + 1) / 2, total: (parts.length - 1) / 2 })
      }
    },
  )

  await logFailure('[backup]', () =>
    rt.backup.saveBackupConfig({ lastLocalExportAt: rt.phone.clock.now(), lastLocalExportPath: file.path }),
  )
  return { ...file, missingMedia: missing.size }
}

export const exportReadable = async (rt: Runtime): Promise<ReadableExport> => {
  const archive = rt.backup.buildArchive(await rt.backup.readAppData())
  const filename = `vemo-聊天记录-${exportFileStamp(archive.generatedAt)}.md`
  const file = await saveExportFile(rt, filename, 'vemo 聊天记录（可读）', (write) => write(buildMarkdown(archive)))
  return { ...file, counts: archive.counts }
}
