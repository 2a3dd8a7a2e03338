import type { ChatMessage } from '../agent/types'
import type { RoleProfile } from '../runtime/types'
import type { GroupChat } from './types'

/** From when on a member knows what was said: not before it joined, nor before the role was there at all. */
export const memberHistorySince = (group: GroupChat, member: RoleProfile): number =>
  Math.max(member.character.socialHistorySinceAt || 0, group.memberJoinedAt?.[member.id] || 0)

export const visibleGroupMessages = (messages: ChatMessage[], group: GroupChat, member: RoleProfile): ChatMessage[] => {
  const since = memberHistorySince(group, member)
  return messages.filter((message) => message.createdAt >= since)
}
