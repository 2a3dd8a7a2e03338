import type { Shelf } from '#src/platform/phone'
import type { Runtime } from '#src/runtime/runtime'
import type { JournalArt } from '../types'
import { emptyJournalArt } from './sticker-rules'

export interface JournalArtStore {
  readJournalArt(owner: string): Promise<JournalArt | undefined>
  /** Nobody writes between the read and the write; when `change` throws, nothing is written. */
  updateJournalArt(owner: string, change: (art: JournalArt) => JournalArt): Promise<JournalArt>
  /** The photos in a journal go with the role whose journal it was. */
  forgetRole(owner: string): Promise<void>
}

const inWords = (error: Error | null): never => {
  throw error?.message ? error : new Error('手账装饰保存失败')
}

export const createJournalArtStore = (rt: Runtime): JournalArtStore => {
  let shelf: Shelf<JournalArt> | undefined
  const books = () => (shelf ??= rt.phone.shelf('vemo-journal-art', 'books'))
  return {
    readJournalArt: (owner) => books().read(owner).catch(inWords),
    updateJournalArt: (owner, change) =>
      books()
        .update(owner, (art) => change(art ?? emptyJournalArt()))
        .catch(inWords),
    async forgetRole(owner) {
      if (rt.phone.platform !== 'web') await books().remove(owner)
    },
  }
}
