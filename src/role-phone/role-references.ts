import type { LoadedRecords } from '#src/runtime/records/records'
import type { Runtime } from '#src/runtime/runtime'
import { forgetScores, leaveGroups, type RoleTest } from './role-reference-rules'
import type { AiFriendship } from './types'

/** Removes friendships together with their private chats; answers how many went. */
export const removeAiFriendships = (rt: Runtime, test: (friendship: AiFriendship) => boolean): number => {
  const data = rt.records.db()
  const gone = new Set(data.aiFriendships.filter(test).map(({ id }) => id))
  if (gone.size === 0) return 0
  data.aiFriendships = data.aiFriendships.filter(({ id }) => !gone.has(id))
  rt.messages.remove(({ conversationId }) => gone.has(conversationId))
  return gone.size
}

/** Removes what other roles and groups still hold of roles that are gone. */
const purgeProfileReferences = (rt: Runtime, isGone: RoleTest): { changed: boolean; settingsChanged: boolean } => {
  const friendships = removeAiFriendships(rt, ({ memberIds }) => !memberIds.length || memberIds.some(isGone))
  const leftGroups = leaveGroups(rt.records.db(), isGone)
  return { changed: friendships > 0 || leftGroups, settingsChanged: forgetScores(rt.records.settings(), isGone) }
}

export const forgetDeletedRole = (rt: Runtime, roleId: string): void => {
  purgeProfileReferences(rt, (id) => id === roleId)
  // Nobody else could ever take its products off the shelves.
  const data = rt.records.db()
  for (const { id, listedBy } of data.shopProducts) if (listedBy === roleId) delete data.shopImageOverrides[id]
  data.shopProducts = data.shopProducts.filter(({ listedBy }) => listedBy !== roleId)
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
    rt,
    (id) => !rt.roles.findRole(id) && !owners.has(id) && !(id in data.memoriesByCharacter),
  )
  if (changed) await rt.records.persistDb()
  if (settingsChanged) await rt.records.persistSettings()
}
