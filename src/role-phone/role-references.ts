import type { LoadedRecords } from '../runtime/records'
import type { Runtime } from '../runtime/runtime'
import { purgeProfileReferences } from './role-reference-rules'

export const forgetDeletedRole = (rt: Runtime, roleId: string): void => {
  purgeProfileReferences(rt.records.db(), rt.records.settings(), (id) => id === roleId)
}

/**
 * Removes what an older version left of deleted roles. A roster that fell back to its defaults says
 * nothing of who was deleted, and would cost every role its friends. By the next start such a roster is a
 * stored one; so a role whose own chats or memory are still there counts as lost, not as deleted.
 */
export const pruneOrphanCharacterRefs = async (rt: Runtime, { rosterWasStored }: LoadedRecords): Promise<void> => {
  if (!rosterWasStored) return
  const data = rt.records.db()
  const owners = new Set(data.conversations.map(({ characterId }) => characterId))
  const { changed, settingsChanged } = purgeProfileReferences(
    data,
    rt.records.settings(),
    (id) => !rt.roles.findRole(id) && !owners.has(id) && !(id in data.memoriesByCharacter),
  )
  if (changed) await rt.records.persistDb()
  if (settingsChanged) await rt.records.persistSettings()
}
