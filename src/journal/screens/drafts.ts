import { numberOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { phone } from '#src/ui/phone'
import { localStore, readStoredJson } from '#src/ui/stored/local-store'
import type { JournalEntry } from '../book/reading-rules'

/** What stands in the editor. `id` is the page that is edited, and empty for a new one. */
export interface Draft {
  date: string
  title: string
  content: string
  id: string
}

const keyOf = (owner: string, entryId = ''): string => `vemo.android.journal.draft:${owner}${entryId && `:${entryId}`}`

export const isBlank = ({ title, content }: Draft): boolean => !title.trim() && !content.trim()

const readDraft = (key: string): Draft | undefined => {
  const { date, title, content, id } = recordOf(readStoredJson(key))
  const draft = { date: textOf(date), title: textOf(title), content: textOf(content), id: textOf(id) }
  return isBlank(draft) ? undefined : draft
}

const placeAt = (key: string) => ({
  waiting: readDraft(key),
  keep: (draft: Draft) => localStore.setItem(key, JSON.stringify({ ...draft, at: phone().clock.now() })),
  drop: () => localStore.removeItem(key),
})

const keysOf = (owner: string): string[] => [
  keyOf(owner),
  ...Object.keys(localStorage).filter((key) => key.startsWith(`${keyOf(owner)}:`)),
]

/**
 * Lets go of drafts whose words are in the journal. The page may have ended between the save and the word of it, and
 * phones write down seconds later what a page stores.
 */
export const forgetSavedDrafts = (owner: string, entries: readonly JournalEntry[]): void => {
  for (const key of keysOf(owner)) {
    const { id, content } = readDraft(key) ?? { id: '', content: '' }
    const words = content.trim()
    const at = numberOf(recordOf(readStoredJson(key)).at)
    // Words whose page is gone are saved as a new one.
    const known = entries.filter((entry) => entry.id === id)
    const holdsThem = ({ content, createdAt, updatedAt = createdAt }: JournalEntry) =>
      updatedAt >= at && content.startsWith(words)
    if (at && words && (known.length ? known : entries).some(holdsThem)) localStorage.removeItem(key)
  }
}

/** Where the editor of that page keeps its unsaved words. It never takes the place of another page's. */
export const draftPlace = (owner: string, entryId = '') => {
  const shared = readDraft(keyOf(owner))
  const needsOwn = entryId && (readDraft(keyOf(owner, entryId)) || (shared && shared.id !== entryId))
  return placeAt(keyOf(owner, needsOwn ? entryId : ''))
}

/** The first place where words wait, also when their page is gone. */
export const waitingPlace = (owner: string) =>
  keysOf(owner)
    .map(placeAt)
    .find(({ waiting }) => waiting)

/** The unsaved words of a deleted role's journal. */
export const forgetDrafts = (owner: string): void => {
  for (const key of keysOf(owner)) localStore.removeItem(key)
}
