import type { LocalTool } from '#src/agent/tools/local-tool-rules'
import { namesAnother } from '#src/agent/tools/role-name-rules'
import { recentUserText } from '#src/agent/tools/turn-choice-rules'
import type { ChatMessage } from '#src/agent/types'
import { roleName } from '#src/runtime/role/role-rules'
import type { RoleProfile, Settings } from '#src/runtime/types'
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

/** What brings the tools of groups into a turn, and those for breaking with a role. */
export const GROUP_WORDS =
  /(?:^|[^人一成合])群(?![众体岛山演])|拉[上进过]|[喊叫]上|[家他她都也]来.{0,3}聊|一起聊|名册|有哪些角色|group/i
export const BLOCK_WORDS = /拉黑|黑名单|屏蔽|绝交|冷战|和好|好友|[删理回]了?[他她]|把[他她].{0,2}[删加]|block/i

/** The group of exactly that name, else the first whose name contains it; without a name the first of all. */
export const findServerGroup = <Group extends { name: string }>(groups: Group[], name: string): Group | undefined => {
  const wanted = name.trim().toLowerCase()
  const named = groups.filter((group) => group.name.toLowerCase().includes(wanted))
  return (wanted && named.find((group) => group.name.toLowerCase() === wanted)) || named[0]
}

export const PHONE_CHAT_WORDS = /小手机|手机密码|解锁密码|私聊|和.+聊了什么|聊天记录|你们?俩/

/** Who wants a role fetched, told something or shut out names it, whatever the other words are. */
export const aboutRoles =
  (settings: () => Settings, ...words: RegExp[]): LocalTool['inTurn'] =>
  (wanted, messages, { roleId }) =>
    words.some((one) => one.test(wanted)) || namesAnother(settings(), roleId, recentUserText(messages))
