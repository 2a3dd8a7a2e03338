import type { LookImage } from '#src/chat/text/look-marker-rules'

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

/** The shared book and the calendar are those of the active role: for another one they fail. */
export interface VemoJournal {
  open(book: JournalBook, owner?: string): Promise<void>
  /** Opens at that cover, page or day, ready to move its stickers. */
  openTarget(target: StickerTarget, owner?: string): Promise<void>
}

export interface LookGalleryEntry {
  id: string
  /** A stored media path, or a data URL where the file could not be written. */
  image: string
  note: string
  addedAt: number
  /** The entry was made from this message's picture, and shares its file. */
  sourceMessageId?: string
}

/** A picture that is worn as the chat's background or as the role's face. */
export interface WornPicture {
  /** A code such as "G2", or the id of a library item that has none. */
  code: string
  source: 'chat' | 'gallery' | 'upload'
  image: string
  setAt: number
}

export interface SelfAvatar extends WornPicture {
  /** The face from before the first of a run of changes. */
  originalAvatar: string
}

export interface SelfLook {
  allowed: boolean
  selfBg: WornPicture | null
  selfAvatar: (WornPicture & { hasOriginal: boolean }) | null
  gallery: LookImage[]
  images: LookImage[]
}

export interface ImageLibraryItem {
  /** "g:<gallery id>" or "c:<message id>". */
  id: string
  galleryId?: string
  messageId?: string
  image: string
  source: 'upload' | 'chat'
  note: string
  createdAt: number
  /** Empty for a picture that is too old to have one. */
  code: string
}

export interface LibraryJournalTarget extends StickerTarget {
  label: string
}

/** A picture of the library or a built-in drawing, and where it goes. A model may send anything here. */
export type StickerOrder = {
  [Name in keyof (StickerTarget & StickerPlacement) | 'imageId' | 'stickerType']?: unknown
}

export interface VemoImageLibrary {
  /** With `pick` the user chooses one picture for the caller; the library closes when that has settled well. */
  open(options?: { characterId?: string; pick?: (imageId: string) => unknown }): Promise<void>
}

declare global {
  interface Window {
    /** In the phone apps. */
    VemoJournal?: VemoJournal
    VemoImageLibrary?: VemoImageLibrary
  }
}
