import { listOf } from '../runtime/basics/value-rules'
import type { AgentDb, Settings } from '../runtime/types'
import type { AiFriendship } from './types'

type RoleTest = (roleId: string) => boolean

/** Removes friendships together with their private chats, in place; answers how many went. */
export const removeAiFriendships = (data: AgentDb, test: (friendship: AiFriendship) => boolean): number => {
  const gone = new Set(data.aiFriendships.filter(test).map(({ id }) => id))
  if (gone.size === 0) return 0
  data.aiFriendships = data.aiFriendships.filter(({ id }) => !gone.has(id))
  data.messages = data.messages.filter(({ conversationId }) => !gone.has(conversationId))
  return gone.size
}

const leaveGroups = (data: AgentDb, isGone: RoleTest): boolean => {
  const groups = data.groupChats.filter(({ memberIds }) => listOf<string>(memberIds).some(isGone))
  for (const group of groups) {
    for (const roleId of group.memberIds.filter(isGone)) delete group.memberJoinedAt?.[roleId]
    group.memberIds = group.memberIds.filter((roleId) => !isGone(roleId))
  }
  return groups.length > 0
}

const forgetScores = ({ profiles, character }: Settings, isGone: RoleTest): boolean => {
  let changed = false
  for (const { characterAffection } of [...profiles.map((role) => role.character), character]) {
    for (const roleId of Object.keys(characterAffection).filter(isGone)) {
      delete characterAffection[roleId]
      changed = true
    }
  }
  return changed
}

/** Removes in place what other roles and groups still hold of roles that are gone. */
export const purgeProfileReferences = (
  data: AgentDb,
  settings: Settings,
  isGone: RoleTest,
): { changed: boolean; settingsChanged: boolean } => {
  const friendships = removeAiFriendships(data, ({ memberIds }) => !Array.isArray(memberIds) || memberIds.some(isGone))
  const leftGroups = leaveGroups(data, isGone)
  return { changed: friendships > 0 || leftGroups, settingsChanged: forgetScores(settings, isGone) }
}
