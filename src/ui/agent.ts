import type { RoleProfile } from '#src/runtime/types'

/** The runtime, typed. It is there from the start; records may be read once `ready` has resolved. */
export const agent = () => window.MorvikAgent

export const findRole = (roleId: string | undefined): RoleProfile | undefined =>
  agent()
    .getSettings()
    .profiles.find(({ id }) => id === roleId)

/** Of the active role; the chats with others are not gone. */
export const noChatYet = (): string => {
  const { profiles, character } = agent().getSettings()
  const name = character.name.trim() || '未命名角色'
  return profiles.length > 1 ? `和${name}还没有对话` : '还没有对话'
}
