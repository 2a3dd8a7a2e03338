import type { JournalPageKey, JournalSticker } from '../../types'
import { type Book, commitJournalArt, currentPage } from '../book/book'

/** The surface on the screen: the chosen day, the cover or the page. Empty in a book without pages. */
const currentKey = (book: Book): JournalPageKey => {
  if (book.kind === 'calendar') return `calendar:${book.day}`
  if (book.view === 'cover') return `cover:${book.kind}`
  const page = currentPage(book)
  return page ? `${book.kind}:${page.entry.id}:${page.part}` : ''
}

export const requireSurface = (book: Book): void => {
  if (!book.entries || !currentKey(book)) throw new Error('先写下一页，再贴上回忆')
}

export const stickersOn = (book: Book, key = currentKey(book)): JournalSticker[] => book.art.pages[key] ?? []

export const commitStickers = (book: Book, stickers: JournalSticker[]): Promise<void> =>
  commitJournalArt(book, { ...book.art, pages: { ...book.art.pages, [currentKey(book)]: stickers } })

export const changeSticker = (book: Book, id: string, change: Partial<JournalSticker>): Promise<void> =>
  commitStickers(
    book,
    stickersOn(book).map((sticker) => (sticker.id === id ? { ...sticker, ...change } : sticker)),
  )
