import { MOST_STICKERS } from '../../art/sticker-rules'
import { keysOnPage, putBack } from '../../art/surface-rules'
import type { JournalPageKey, JournalSticker } from '../../types'
import { type Book, commitJournalArt, currentPage } from '../book/book'

/** What lies on the surface on the screen: the chosen day, the cover or the page. None in a book without pages. */
const shownKeys = (book: Book): JournalPageKey[] => {
  if (book.kind === 'calendar') return [`calendar:${book.day}`]
  if (book.view === 'cover') return [`cover:${book.kind}`]
  return currentPage(book) ? keysOnPage(book.kind, book.order, book.index, book.art.pages) : []
}

export const requireSurface = (book: Book): void => {
  if (!book.entries || !shownKeys(book).length) throw new Error('先写下一页，再贴上回忆')
}

export const stickersOn = (book: Book, keys = shownKeys(book)): JournalSticker[] =>
  keys.flatMap((key) => book.art.pages[key] ?? [])

/** A new sticker goes into the first list. */
export const isFull = (book: Book): boolean => stickersOn(book, shownKeys(book).slice(0, 1)).length >= MOST_STICKERS

export const commitStickers = (book: Book, stickers: JournalSticker[]): Promise<void> =>
  commitJournalArt(book, { ...book.art, pages: putBack(book.art.pages, shownKeys(book), stickers) })

export const changeSticker = (book: Book, id: string, change: Partial<JournalSticker>): Promise<void> =>
  commitStickers(
    book,
    stickersOn(book).map((sticker) => (sticker.id === id ? { ...sticker, ...change } : sticker)),
  )
