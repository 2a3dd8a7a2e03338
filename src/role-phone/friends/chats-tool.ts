import { countOf, displayTime, inputSchema, type LocalTool } from '#src/agent/tools/local-tool-rules'
import { minorsNote } from '#src/runtime/role/minors-note'
import type { Runtime } from '#src/runtime/runtime'
import { speakerName } from '#src/social/group-rules'
import { aboutRoles, PHONE_CHAT_WORDS } from '#src/social/group-words-rules'
import { aiFriendshipsOf, otherMember } from './friendship-rules'

export const createPhoneChatsTool = (rt: Runtime): LocalTool => ({
  name: 'read_phone_chats',
  title: '翻小手机里的私聊记录',
  description:
    '翻看你自己的小手机里和其他 AI 角色的完整私聊：有哪些好友，每段对话说了什么。想确认细节，或者系统提示里的摘要不够全时用。',
  inputSchema: inputSchema({ limit: { type: 'number', description: '每段私聊看多少条，默认 20，最多 60' } }),
  inTurn: aboutRoles(() => rt.records.settings(), PHONE_CHAT_WORDS),
  offered: ({ roleId }) => rt.records.settings().aiPhoneEnabled && aiFriendshipsOf(rt.records.db(), roleId).length > 0,
  async run({ limit }, { roleId }) {
    const friendships = aiFriendshipsOf(rt.records.db(), roleId)
    if (!friendships.length) return { ok: true, friends: [], message: '现在还没有任何 AI 好友' }
    const friends = friendships.map((friendship) => ({
      friendWith: rt.roles.profileName(otherMember(friendship, roleId)),
      messages: rt.conversations
        .conversationMessages(friendship.id)
        .slice(-countOf(limit, 20, 60))
        .map((line) => ({
          from: speakerName(line, '', rt.records.settings().profiles),
          text: line.content,
          at: displayTime(line.createdAt),
        })),
    }))
    const note = minorsNote(
      rt,
      roleId,
      friendships.flatMap(({ memberIds }) => memberIds),
    )
    return { ok: true, friends, ...(note && { note }) }
  },
})
