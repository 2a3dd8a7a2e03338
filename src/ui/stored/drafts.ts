import { parseJson } from '#src/runtime/basics/loose-json-rules'
import { recordOf } from '#src/runtime/basics/value-rules'
import { phone } from '../phone'
import { forgetDraftPictures } from './draft-pictures'
import { type LocalStore, localStore } from './local-store'

// What is being written outlives the page, which phones end at any moment: it is kept with every letter, and dropped
// once it has been saved or given up. Keys and tokens never come here.

/** Owns the words that belong to no role and no group. */
export const USER = 'user'

export interface DraftPlace {
  /** Undefined when nothing waits there. */
  read(): unknown
  /** Something empty takes the draft away. */
  keep(draft: unknown): void
  drop(): void
}

/** The drafts of one page. Those that a full storage refuses last as long as the page. */
export const createDrafts = (store: LocalStore) => {
  const known = new Map<string, Record<string, unknown>>()
  const keyOf = (owner: string) => `vemo_drafts:${owner}`

  const draftsOf = (owner: string) => {
    const drafts = known.get(owner) ?? recordOf(parseJson(store.getItem(keyOf(owner)) ?? ''))
    known.set(owner, drafts)
    return drafts
  }

  return {
    /** The place of one field or form. `owner` is the role or the group with which its words go. */
    draftPlace(owner: string, name: string): DraftPlace {
      const keep = (draft: unknown) => {
        const drafts = draftsOf(owner)
        if (draft) drafts[name] = draft
        else delete drafts[name]
        try {
          if (Object.keys(drafts).length) store.setItem(keyOf(owner), JSON.stringify(drafts))
          else store.removeItem(keyOf(owner))
        } catch (error) {
          console.warn('[drafts] 本地存储已满', error)
        }
      }
      return { read: () => draftsOf(owner)[name], keep, drop: () => keep(undefined) }
    },

    forget(owner: string) {
      known.delete(owner)
      store.removeItem(keyOf(owner))
    },
  }
}

const drafts = createDrafts(localStore)
export const { draftPlace } = drafts

export const forgetDrafts = (owner: string): void => {
  drafts.forget(owner)
  forgetDraftPictures(owner)
}

export const startDrafts = (): void => void phone().events.on('vemo-role-deleted', ({ roleId }) => forgetDrafts(roleId))
