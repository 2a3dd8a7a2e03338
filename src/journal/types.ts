export type JournalBook = 'shared' | 'phone' | 'calendar'

/** "calendar:<YYYY-MM-DD>", "cover:<book>" or "<book>:<entry id>:<page from 0>". */
export type JournalPageKey = string

export type StickerFrame = 'cut' | 'circle' | 'photo'

/** The centre and the width in percent of the sticker's area, the rotation in degrees. */
export interface StickerPlacement {
  x: number
  y: number
  size: number
  rotation: number
  frame: StickerFrame
}

export interface JournalSticker extends StickerPlacement {
  id: string
  /** A built-in drawing; it shows when there is no photo. */
  type?: string
  asset?: string
  /** The whole paper or cover. Without it: a page's strip, the middle of the cover, a day of the calendar. */
  space?: 'page'
}

export interface JournalAsset {
  id: string
  /** A data URL. */
  src: string
  /** The library picture that it was made from. */
  sourceImage?: string
}

/** The decoration of one role's journal. It is kept apart from the words, and has a backup file of its own. */
export interface JournalArt {
  style: 'plain' | 'decorated'
  assets: JournalAsset[]
  /** Later stickers lie on top. */
  pages: Record<JournalPageKey, JournalSticker[]>
}

/** A surface that takes stickers: the cover of `book`, a `page` of an entry, or a `date`. */
export interface StickerTarget {
  target?: JournalBook | 'cover'
  book?: 'shared' | 'phone'
  entryId?: string
  page?: number
  date?: string
}

/** The detail of `vemo-journal-art-changed`. */
export interface JournalArtChange {
  owner: string
  key: JournalPageKey
}

/** The shared book and the calendar are those of the active role: for another one they fail. */
export interface VemoJournal {
  open(book: JournalBook, owner?: string): Promise<void>
  /** Opens at that cover, page or day, ready to move its stickers. */
  openTarget(target: StickerTarget, owner?: string): Promise<void>
}

declare global {
  interface Window {
    /** In the phone apps. */
    VemoJournal?: VemoJournal
  }
}
