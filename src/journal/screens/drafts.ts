import { recordOf, textOf } from '../../runtime/basics/value-rules'
import { localStore, readStoredJson } from '../../ui/stored/local-store'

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

/** Where the editor of that page keeps its unsaved words. It never takes the place of another page's. */
export const draftPlace = (owner: string, entryId = '') => {
  const shared = readDraft(keyOf(owner))
  const needsOwn = entryId && (readDraft(keyOf(owner, entryId)) || (shared && shared.id !== entryId))
  const key = keyOf(owner, needsOwn ? entryId : '')
  return {
    waiting: readDraft(key),
    keep: (draft: Draft) => localStore.setItem(key, JSON.stringify(draft)),
    drop: () => localStore.removeItem(key),
  }
}

export const hasDraft = (owner: string, entryId = ''): boolean => readDraft(keyOf(owner, entryId)) !== undefined

/** The unsaved words of a deleted role's journal, or of one deleted page of it. */
export const forgetDrafts = (owner: string, entryId = ''): void => {
  for (const key of Object.keys(localStorage)) {
    if (`${key}:`.startsWith(`${keyOf(owner, entryId)}:`)) localStore.removeItem(key)
  }
}
