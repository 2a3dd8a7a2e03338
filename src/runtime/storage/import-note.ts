import { parseJson } from '../basics/loose-json-rules'
import { recordOf } from '../basics/value-rules'
import type { LargeStore } from './large-store'
import { textFingerprint } from './text-rules'

const KEY = 'vemo-import-note'

/** What the phone may still have to forget of the records that an import replaced. */
export interface Leftovers {
  noticeIds: number[]
}

export interface ImportNote {
  /** The fingerprint of the imported data text. */
  db?: string
  /** The imported settings text. */
  settings?: string
  leftovers?: Leftovers
}

/**
 * Two records cannot be written at once. So an import first notes its settings and how to know its data:
 * writing the data is then the one step that decides, and the next start can tell whether it was taken.
 */
export const createImportNote = (store: () => LargeStore) => {
  const write = (note: ImportNote) => store().setText(KEY, JSON.stringify(note))
  return {
    begin: (texts: { db: string; settings: string }, leftovers?: Leftovers) =>
      write({ db: textFingerprint(texts.db), settings: texts.settings, leftovers }),

    read: async (): Promise<ImportNote> => recordOf(parseJson((await store().getText(KEY)).text ?? '')),

    /** The records are whole; only what is given remains to be done. */
    end: (leftovers?: Leftovers) => write({ leftovers }),
  }
}
