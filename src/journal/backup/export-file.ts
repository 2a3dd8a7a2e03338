import { DOCUMENTS_FOLDER, UTF8 } from '#src/platform/folders'
import type { Runtime } from '#src/runtime/runtime'
import { notSaved } from '#src/runtime/storage/not-saved-rules'

export interface WrittenFile {
  path: string
  filename: string
  /** In characters. */
  bytes: number
}

export interface ExportedFile extends WrittenFile {
  shared: boolean
  /** The only copy lies in the iPhone's app and goes with it: nothing is saved yet. */
  insideApp: boolean
}

export interface ShareOptions {
  /** Nothing is saved yet. True opens the share sheet again. */
  onInsideApp?(): Promise<boolean | undefined>
}

export type Write = (piece: string) => Promise<void>

/** Saves the text that `fill` writes piece by piece. */
export const writeExportFile = async (
  rt: Runtime,
  filename: string,
  fill: (write: Write) => Promise<void>,
): Promise<WrittenFile> => {
  const pieces: string[] = []
  let bytes = 0
  let path = ''
  const keep: Write = async (piece) => void pieces.push(piece)
  const store: Write = async (data) => {
    const file = { path: filename, data, directory: DOCUMENTS_FOLDER, encoding: UTF8 }
    try {
      if (path) await rt.largeStore.appendLargeFile(file)
      else path = (await rt.largeStore.writeLargeFile(file)).uri
    } catch (error) {
      throw notSaved(error)
    }
  }
  const onWeb = rt.phone.platform === 'web'
  await fill((piece) => {
    bytes += piece.length
    return onWeb ? keep(piece) : store(piece)
  })
  if (onWeb) rt.phone.download(filename, pieces)
  return { path: onWeb ? filename : path, filename, bytes }
}

/** Offers the files to other apps. */
export const shareFiles = async (
  rt: Runtime,
  title: string,
  files: WrittenFile[],
  { onInsideApp }: ShareOptions,
): Promise<Pick<ExportedFile, 'shared' | 'insideApp'>> => {
  const { platform, plugins } = rt.phone
  if (platform === 'web') return { shared: false, insideApp: false }
  const sheet = { title, text: title, files: files.map(({ path }) => path), dialogTitle: '把备份存到别处' }
  const share = () =>
    plugins.Share.share(sheet).then(
      () => true,
      () => false,
    )
  let shared = await share()
  while (!shared && platform === 'ios' && (await onInsideApp?.())) shared = await share()
  return { shared, insideApp: !shared && platform === 'ios' }
}
