import { DATA_FOLDER } from '#src/platform/folders'
import { exchangeTexts } from '#src/runtime/basics/exchange-rules'
import { messageOf } from '#src/runtime/basics/value-rules'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import { isAudioDataUrl, isImageDataUrl, isMediaPath } from '#src/runtime/storage/media/media-rules'
import { type FurtherFile, readFurtherFile } from './further-file-rules'
import { mediaIn } from './media-text-rules'

export interface FurtherImport {
  added: number
  /** Names of the files that are still to come. */
  awaitedFiles: string[]
}

export interface FurtherImportOptions {
  onProgress?(progress: { done: number }): void
}

type Media = [path: string, dataUrl: string]

/** The pictures and voices of the file for which the records hold a place. */
function* wantedOf(file: FurtherFile, known: Set<string>): Iterable<Media> {
  for (const [path, media] of file.media) {
    const isMedia = isImageDataUrl(media) || isAudioDataUrl(media)
    if (isMedia && isMediaPath(path) && known.has(path)) yield [path, media]
  }
}

/** Answers false where there is a file already. Under its own name a file is always whole: that one is never written again. */
const storeFile = async (rt: Runtime, [path, media]: Media): Promise<boolean> => {
  const { Filesystem } = rt.phone.plugins
  const isThere = await Filesystem.stat({ path, directory: DATA_FOLDER }).then(
    () => true,
    () => false,
  )
  if (isThere) return false
  // The file it will be, in another form: one that is never finished goes with the picture.
  const from = path.replace(/\.\w+$/, '.part')
  const data = media.slice(media.indexOf(',') + 1)
  await rt.largeStore.writeLargeFile({ path: from, data, directory: DATA_FOLDER })
  await Filesystem.rename({ from, to: path, directory: DATA_FOLDER, toDirectory: DATA_FOLDER })
  return true
}

/** A browser has no such files: there the picture itself takes the place of its path. */
const putIntoRecords = async (rt: Runtime, wanted: Media[], known: Set<string>): Promise<void> => {
  const exchange = (others: Map<string, string>) => {
    const change = (text: string) => others.get(text) ?? text
    rt.messages.update(
      (message) => exchangeTexts(message, change) !== message,
      (message) => exchangeTexts(message, change),
    )
    const { messages: _, ...rest } = rt.records.db()
    Object.assign(rt.records.db(), exchangeTexts(rest, change))
    Object.assign(rt.records.settings(), exchangeTexts(rt.records.settings(), change))
    return Promise.all([rt.records.persistDb(), rt.records.persistSettings()])
  }
  try {
    await exchange(new Map(wanted))
  } catch (error) {
    // With more in them than the browser can store, no later word would be saved either.
    const back = wanted.filter(([, media]) => !known.has(media)).map(([path, media]) => [media, path] as const)
    await logFailure('[backup]', () => exchange(new Map(back)))
    throw error
  }
}

/** Adds what had no room in the first file of a backup. One that was broken off can be imported again. */
export const importFurther = async (
  rt: Runtime,
  given: unknown,
  { onProgress }: FurtherImportOptions = {},
): Promise<FurtherImport> => {
  const file = readFurtherFile(given)
  await rt.startUp.ready()
  const known = mediaIn([rt.records.db(), rt.records.settings()])
  let found = 0
  let added = 0
  try {
    if (rt.phone.platform === 'web') {
      const wanted = Array.from(wantedOf(file, known))
      if (wanted.length) await putIntoRecords(rt, wanted, known)
      found = added = wanted.length
    } else {
      for (const one of wantedOf(file, known)) {
        if (await storeFile(rt, one)) added += 1
        found += 1
        onProgress?.({ done: found })
      }
    }
  } catch (error) {
    throw new Error(`没能全部放回，可能是存储空间不够了。腾出空间后再选一次这个文件（${messageOf(error)}）`)
  }
  const { awaitedFiles = [] } = await rt.backup.loadBackupConfig()
  // One that is awaited may have been broken off after its last picture, or the messages are deleted by now.
  if (!found && !awaitedFiles.includes(file.name)) {
    throw new Error(`现在的记录里没有缺这个文件里的图片。请先导入「${file.follows}」，再导入它；导入过的不用再来一次。`)
  }

  const left = awaitedFiles.filter((name) => name !== file.name)
  await rt.backup.saveBackupConfig({ awaitedFiles: left })
  return { added, awaitedFiles: left }
}
