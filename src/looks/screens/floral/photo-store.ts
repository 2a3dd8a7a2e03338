/*
 * Keeps the floral photos in a database of their own, one record for each pair of role and kind.
 * Reading and writing build the same key, and forgetting a role writes null for every kind.
 */
import { createDatabase } from '#src/platform/database'
import { phone } from '#src/ui/phone'

/**
 * The order counts: the photo owner finds an address by its index in this list.
 */
export const PHOTO_KINDS = ['ear', 'touch'] as const
export type PhotoKind = (typeof PHOTO_KINDS)[number]

const STORE = 'photos'

const database = createDatabase(`vemo-${phone().platform}-floral-photos-v1`, { [STORE]: {} })

/**
 * An empty role id shares the key of 'default', so '' and 'ear' give ["default","ear"].
 */
const keyOf = (roleId: string, kind: PhotoKind): string => JSON.stringify([roleId || 'default', kind])

export const readFloralPhoto = (roleId: string, kind: PhotoKind): Promise<unknown> =>
  database((db) => db.get(STORE, keyOf(roleId, kind)))

/** Null brings the role's avatar back. `stillCurrent` is asked at the last moment, when the database is open. */
export const writeFloralPhoto = (
  roleId: string,
  kind: PhotoKind,
  photo: Blob | null,
  stillCurrent = () => true,
): Promise<void> =>
  database(async (db) => {
    if (!stillCurrent()) return
    const key = keyOf(roleId, kind)
    await (photo ? db.put(STORE, photo, key) : db.delete(STORE, key))
  })

export const forgetFloralPhotos = (roleId: string): Promise<unknown> =>
  Promise.all(PHOTO_KINDS.map((kind) => writeFloralPhoto(roleId, kind, null)))
