import type { LoadedRecords } from '../runtime/records'
import type { Runtime } from '../runtime/runtime'
import { purgeProfileReferences } from './role-reference-rules'

export const forgetDeletedRole = (rt: Runtime, roleId: string): void => {
  purgeProfileReferences(rt.records.db(), rt.records.settings(), (id) => id === roleId)
}

/**
 * Removes what an older version left of deleted roles. A roster that fell back to its defaults says
 * nothing of who was deleted, and would cost every role its friends.
 */
export const pruneOrphanCharacterRefs = async (rt: Runtime, { rosterWasStored }: LoadedRecords): Promise<void> => {
  if (!rosterWasStored) return
  const { changed, settingsChanged } = purgeProfileReferences(
    rt.records.db(),
    rt.records.settings(),
    (id) => !rt.roles.findRole(id),
  )
  if (changed) await rt.records.persistDb()
  if (settingsChanged) await rt.records.persistSettings()
}
