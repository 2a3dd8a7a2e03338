import type { ChatMessage } from '#src/agent/types'
import { roleName } from '#src/runtime/role/role-rules'
import type { RoleProfile } from '#src/runtime/types'
import type { GroupChat } from './types'

export const GROUP_TITLE_LENGTH = 24

export const newestFirst = (groups: GroupChat[]): GroupChat[] => [...groups].sort((a, b) => b.updatedAt - a.updatedAt)

/** Who wrote a line, as a model is told. A role that was renamed must know its own words, and others theirs. */
export const speakerName = (
  { role, senderId, senderName }: ChatMessage,
  userName: string,
  profiles: RoleProfile[],
): string => {
  if (role === 'user') return userName || '用户'
  const sender = profiles.find(({ id }) => id === senderId)
  return sender ? roleName(sender) : senderName || '成员'
}

/** From when on a member knows what was said: not before it joined, nor before the role was there at all. */
export const memberHistorySince = (group: GroupChat, member: RoleProfile): number =>
  Math.max(member.character.socialHistorySinceAt, group.memberJoinedAt?.[member.id] || 0)

export const visibleGroupMessages = (
  messages: readonly ChatMessage[],
  group: GroupChat,
  member: RoleProfile,
): ChatMessage[] => {
  const since = memberHistorySince(group, member)
  return messages.filter((message) => message.createdAt >= since)
}

/** The "@" word that ends at the caret, without its "@"; undefined when there is none. */
export const mentionQuery = (beforeCaret: string): string | undefined => /(?:^|\s)@([^\s@]*)$/.exec(beforeCaret)?.[1]

/** The group of exactly that name, else the first whose name contains it; without a name the first of all. */
export const findServerGroup = <Group extends { name: string }>(groups: Group[], name: string): Group | undefined => {
  const wanted = name.trim().toLowerCase()
  const named = groups.filter((group) => group.name.toLowerCase().includes(wanted))
  return (wanted && named.find((group) => group.name.toLowerCase() === wanted)) || named[0]
}
