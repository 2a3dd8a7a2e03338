import {
  countOf,
  displayTime,
  findNamed,
  inputSchema,
  type LocalTool,
  NO_INPUT,
} from '#src/agent/tools/local-tool-rules'
import { eventText } from '#src/chat/history/history-view-rules'
import { cutText, oneLine } from '#src/runtime/basics/text-rules'
import { textOf } from '#src/runtime/basics/value-rules'
import { minorsNote } from '#src/runtime/role/minors-note'
import { toldUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import { hasCompany } from './company'
import { aboutRoles, BLOCK_WORDS, GROUP_WORDS, PHONE_CHAT_WORDS } from './group-words-rules'

/** Many models give a single name, or the list as a text. */
export const namesGiven = (names: unknown): string[] =>
  (Array.isArray(names) ? names : textOf(names).split(/[、，,"[\]]/)).map((name) => textOf(name).trim()).filter(Boolean)

/** So much of each persona all roles can read. */
export const PERSONA_IN_ROSTER = 120

export const createRosterTool = (rt: Runtime): LocalTool => ({
  name: 'list_characters',
  title: '查看角色名册',
  description:
    '查看用户创建的所有 AI 角色：名字、人设摘要、是否配好了模型。想知道这部手机里还住着谁，或者准备拉角色进群时，先看一眼。你没法私下给他们带话；对方也在的群里，可以用 send_group_message 说。',
  inputSchema: NO_INPUT,
  inTurn: aboutRoles(() => rt.records.settings(), GROUP_WORDS, BLOCK_WORDS),
  offered: () => hasCompany(rt),
  run: async (_input, { roleId }) => ({
    ok: true,
    characters: rt.records
      .settings()
      .profiles.map(rt.roles.withUserName)
      .map(({ id, character, provider }) => ({
        name: rt.roles.profileName(id),
        isMe: id === roleId,
        persona: cutText(oneLine(character.prompt), PERSONA_IN_ROSTER),
        ready: Boolean(provider.apiKey),
      })),
    note: 'ready 为 false 的角色还没配置模型，进群也说不了话',
  }),
})

export const createUserChatTool = (rt: Runtime): LocalTool => ({
  name: 'read_user_chat_with',
  title: '查看用户和别的角色的聊天记录',
  description:
    '查看用户和名册里另一个角色真实的一对一聊天，用户已经明确允许。想知道他们聊了什么时就看，尤其是用户提到别的角色的名字时，自己主动去看，再自然地反应：吃醋、八卦、打趣都可以。默认只给最近一批；要看更早的，把 before 设成上次结果里最早那条消息的 id。',
  inputSchema: inputSchema(
    {
      characterName: { type: 'string', description: '那个角色的名字，会在名册里模糊匹配' },
      limit: { type: 'number', description: '看多少条，默认 20，最大 50' },
      before: { type: 'string', description: '翻页用的消息 id：只看它之前的消息' },
    },
    ['characterName'],
  ),
  ability:
    '你可以用 read_user_chat_with 看 TA 和名册里别的角色真实的聊天。尤其是 TA 提到别的角色的名字时，自己主动去看，再自然地反应：吃醋、八卦、打趣都可以。',
  inTurn: aboutRoles(() => rt.records.settings(), PHONE_CHAT_WORDS),
  // What grown-ups say to each other may be nothing for a minor.
  offered: ({ roleId }) =>
    hasCompany(rt) && rt.records.settings().crossCharacterChatVisible && !rt.roles.isWithMinor(roleId),
  async run(input, { roleId }) {
    const { profiles, character } = rt.records.settings()
    const wanted = textOf(input.characterName)
    if (!wanted.trim()) throw new Error('要看哪个角色的聊天记录？')
    const other = findNamed(profiles, (role) => role.character.name, wanted)
    if (!other) throw new Error(`名册里没找到叫「${wanted}」的角色`)
    if (other.id === roleId) throw new Error('这是你自己，用不着查')

    const otherName = rt.roles.profileName(other.id)
    const conversation = rt.conversations.latestConversation(other.id)
    if (!conversation) return { ok: true, messages: [], message: `用户还没和「${otherName}」聊过天` }
    // What the app told the other role to write about is no word of the user's; the chat shows a label for it.
    const all = rt.conversations.conversationMessages(conversation.id).filter((one) => !one.event || one.eventLabel)
    const before = all.findIndex(({ id }) => id === input.before)
    const earlier = before > 0 ? all.slice(0, before) : all
    const shown = earlier.slice(-countOf(input.limit, 20, 50))
    const hasMore = earlier.length > shown.length
    const note = minorsNote(rt, roleId, [other.id])
    return {
      ok: true,
      withCharacter: otherName,
      messages: shown.map(({ id, role, content, image, createdAt, event, eventLabel }) => ({
        id,
        ...(event
          ? { event: eventText(eventLabel) }
          : {
              from: role === 'user' ? toldUserName(character.userName) || '用户' : otherName,
              text: content || (image ? '[图片]' : ''),
            }),
        at: displayTime(createdAt),
      })),
      hasMore,
      ...(note && { note }),
      ...(hasMore && { message: `还有更早的记录，想接着看就把 before 设成 "${shown[0]?.id}"` }),
    }
  },
})
