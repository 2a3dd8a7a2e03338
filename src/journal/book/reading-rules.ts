import { localToday } from '#src/runtime/basics/date-rules'
import type { Note } from '#src/runtime/types'

/** A page of the shared journal, or an entry of the diary on a role's phone, which has only words and a time. */
export type JournalEntry = Pick<Note, 'id' | 'content' | 'createdAt'> & Partial<Note>

export interface JournalReadingPage {
  entry: JournalEntry
  text: string
  /** Which slice of the entry this is, from 0. */
  part: number
  /** 0 for a reply under its page. */
  total: number
  reply: boolean
  /** Stands for the whole entry, whose pages are not measured yet. */
  isUncut?: boolean
}

/** More than most papers hold. Measuring costs by the length, so the search begins here and not at the text's end. */
const FIRST_TRY = 512

/**
 * Around a cut: no page begins with a sign that ends a sentence, or within an emoji. Signs of other scripts would
 * tear a word.
 */
const BAD_CUT = /^(?:\u200d.|.(?:\u200d|[。，、；：？！…）》」』】”\p{M}\p{Emoji_Modifier}\p{Regional_Indicator}]))$/su

export const dayOf = ({ date, createdAt }: JournalEntry): string => date || localToday(createdAt)

/** A reply whose page is gone stands on its own. */
export const topLevelEntries = (entries: JournalEntry[]): JournalEntry[] => {
  const ids = new Set(entries.map(({ id }) => id))
  return entries.filter(({ replyTo }) => !replyTo || !ids.has(replyTo))
}

/**
 * Every slice is the longest that fits and leaves the next a good beginning, and at least one character. `guess`
 * may tell about how many characters of the text that has just failed would fit: it spares measurements and never
 * changes the result.
 */
export const splitIntoPages = (text: string, fits: (slice: string) => boolean, guess?: () => number): string[] => {
  const signs = [...text]
  const slices: string[] = []
  for (let at = 0; at < signs.length; ) {
    const slice = (length: number) => signs.slice(at, at + length).join('')
    let best = 1
    let tooMany = signs.length - at + 1
    let guessed: number | undefined
    let tried = Math.min(FIRST_TRY, tooMany - 1)
    while (best + 1 < tooMany) {
      if (fits(slice(tried))) best = tried
      else {
        tooMany = tried
        guessed ??= guess?.()
      }
      const nearGuess = guessed ? [guessed, guessed + 1, guessed + 2] : []
      const halfway = Math.min(best + FIRST_TRY, Math.floor((best + tooMany) / 2))
      tried = nearGuess.find((length) => length > best && length < tooMany) ?? halfway
    }
    // Two or three may stand together, as where a quoted sentence ends.
    const around = (cut: number) => signs.slice(cut - 1, cut + 1).join('')
    const fewer = [0, 1, 2, 3].find((less) => less < best && !BAD_CUT.test(around(at + best - less)))
    best -= fewer ?? 0
    slices.push(slice(best))
    at += best
  }
  return slices.length ? slices : ['']
}

/** The oldest entry first, each followed by its replies. `split` answers nothing for a text that it has yet to measure. */
export const readingOrder = (
  entries: JournalEntry[],
  split: (text: string) => string[] | undefined,
): JournalReadingPage[] => {
  const replies = new Map<string | undefined, JournalEntry[]>()
  for (const entry of entries) {
    if (entry.replyTo) replies.set(entry.replyTo, [...(replies.get(entry.replyTo) ?? []), entry])
  }
  const pagesOf = (entry: JournalEntry, isTop: boolean): JournalReadingPage[] => {
    const slices = split(entry.content)
    const own = (slices ?? [entry.content]).map((text, part, { length }) => ({
      entry,
      text,
      part,
      total: isTop ? length : 0,
      reply: Boolean(entry.replyTo),
      isUncut: !slices,
    }))
    return [...own, ...(replies.get(entry.id) ?? []).flatMap((reply) => pagesOf(reply, false))]
  }
  return topLevelEntries(entries)
    .map((entry) => ({ entry, day: dayOf(entry) }))
    .sort((one, other) =>
      one.day === other.day ? one.entry.createdAt - other.entry.createdAt : one.day < other.day ? -1 : 1,
    )
    .flatMap(({ entry }) => pagesOf(entry, true))
}
