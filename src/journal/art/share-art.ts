import { CACHE_FOLDER, UTF8 } from '#src/platform/folders'
import { localToday } from '#src/runtime/basics/date-rules'
import { messageOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { notSaved } from '#src/runtime/storage/not-saved-rules'
import { writeArtBackup } from './backup-rules'
import { emptyJournalArt } from './sticker-rules'

/** Hands the stored decoration to the share sheet as a file. What a screen holds may be less than that. */
export const shareJournalArt = async (rt: Runtime, owner: string): Promise<void> => {
  const data = writeArtBackup((await rt.journalArt.readJournalArt(owner)) ?? emptyJournalArt())
  const path = `Vemo-手账装饰-${localToday(rt.phone.clock.now())}.json`
  const file = { path, data, directory: CACHE_FOLDER, encoding: UTF8 }
  const { uri } = await rt.largeStore.writeLargeFile(file).catch((error) => {
    throw notSaved(error)
  })
  await rt.phone.plugins.Share.share({ title: '手账装饰备份', files: [uri] }).catch((error) => {
    throw /cancel/i.test(messageOf(error)) ? new Error('分享已取消，备份还没有存下') : error
  })
}
