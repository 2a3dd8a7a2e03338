import type { JournalReadingPage } from '../book/reading-rules'
import type { JournalArt, JournalBook, JournalPageKey, JournalSticker } from '../types'

type Pages = JournalArt['pages']

/**
 * The lists that a page of the reading order shows, its own first. An entry has fewer pages once its text is shorter
 * or the paper larger: what lay on those that are gone lies on its last one, until they are there again.
 */
export const keysOnPage = (
  book: JournalBook,
  order: JournalReadingPage[],
  index: number,
  pages: Pages,
): JournalPageKey[] => {
  const { entry, part } = order[index]!
  const start = `${book}:${entry.id}:`
  const isLast = order[index + 1]?.entry.id !== entry.id
  const gone = Object.keys(pages)
    .filter((key) => isLast && key.startsWith(start))
    .map((key) => Number(key.slice(start.length)))
    .filter((other) => other > part)
    .sort((one, other) => one - other)
  return [part, ...gone].map((each) => start + each)
}

/** Each sticker goes back into the list that it came from, a new one into the first. */
export const putBack = (pages: Pages, keys: JournalPageKey[], stickers: JournalSticker[]): Pages => {
  const keyOf = ({ id }: JournalSticker) => keys.find((key) => pages[key]?.some((one) => one.id === id)) ?? keys[0]
  const lists = keys.map((key) => [key, stickers.filter((sticker) => keyOf(sticker) === key)])
  return { ...pages, ...Object.fromEntries(lists) }
}
