import type { AgentDb, Settings } from '#src/runtime/types'

export type RoleTest = (roleId: string) => boolean

/** In place; answers whether a group lost a member. */
export const leaveGroups = (data: AgentDb, isGone: RoleTest): boolean => {
  const groups = data.groupChats.filter(({ memberIds }) => memberIds.some(isGone))
  for (const group of groups) {
    for (const roleId of group.memberIds.filter(isGone)) delete group.memberJoinedAt?.[roleId]
    group.memberIds = group.memberIds.filter((roleId) => !isGone(roleId))
  }
  return groups.length > 0
}

/** In place; answers whether a score went. */
export const forgetScores = ({ profiles, character }: Settings, isGone: RoleTest): boolean => {
  let changed = false
  for (const { characterAffection } of [...profiles.map((role) => role.character), character]) {
    for (const roleId of Object.keys(characterAffection).filter(isGone)) {
      delete characterAffection[roleId]
      changed = true
    }
  }
  return changed
}
