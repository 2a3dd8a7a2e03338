import { createDatabase } from '#src/platform/database'
import { listOf } from '#src/runtime/basics/value-rules'

export const PICTURES = 'pictures'

/** Pictures that were chosen and not sent are too large for local storage; so are voice notes. */
export const database = createDatabase('vemo-drafts', { [PICTURES]: {} })

/** Where they cannot be stored they last as long as the page. */
const known = new Map<string, string[]>()

export const keepDraftPictures = (owner: string, pictures: string[]): void => {
  known.set(owner, pictures)
  database<unknown>((db) => (pictures.length ? db.put(PICTURES, pictures, owner) : db.delete(PICTURES, owner))).catch(
    (error) => console.warn('[drafts] 选好的图片没能暂存', error),
  )
}

export const readDraftPictures = async (owner: string): Promise<string[]> =>
  known.get(owner) ?? database((db) => db.get(PICTURES, owner)).then(listOf<string>, () => [])

export const forgetDraftPictures = (owner: string): void => keepDraftPictures(owner, [])
