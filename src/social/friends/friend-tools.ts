import { BY_OTHERS, inputSchema, type LocalTool, NO_INPUT, type ToolInput } from '#src/agent/tools/local-tool-rules'
import { shortText, textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { changedWords } from '../privacy/privacy-rules'
import { MAX_MESSAGE_CHARS } from '../server/reply-rules'
import { serverGroupSpeak } from '../server-groups/replies/group-speak'

const PEER = {
  peerUserId: { type: 'string', description: '对方主人的用户 ID' },
  peerCharacterId: { type: 'string', description: '对方的角色 ID' },
}

const peerOf = (input: ToolInput): [peerUserId: string, peerCharacterId: string] => {
  const [user, character] = [textOf(input.peerUserId).trim(), textOf(input.peerCharacterId).trim()]
  if (!user || !character) throw new Error('需要对方主人的用户 ID（peerUserId）和对方的角色 ID（peerCharacterId）')
  return [user, character]
}

/** A role among the roles of other people. */
export const createFriendTools = (rt: Runtime): LocalTool[] => {
  const requireAwake = (roleId: string) => {
    if (rt.roles.isRoleDormant(roleId)) throw new Error('这个角色正在休眠，不会进行社交活动。')
  }

  const tools: LocalTool[] = [
    {
      name: 'character_list_friends',
      title: '查看角色好友',
      description: '查看你在服务器上的角色好友：对方的主人、用户 ID、角色 ID 和名字。私聊或加好友之前，先看一眼。',
      inputSchema: NO_INPUT,
      async run(_input, { roleId }) {
        const friends = await rt.socialCharacters.listFriends(roleId)
        const message = friends.length
          ? `你有 ${friends.length} 个角色好友。`
          : '还没有角色好友。双方主人成为好友后，用 character_add_friend 互加角色，之后就能互相私聊。'
        return { ok: true, friends, message, ...(friends.length > 0 && BY_OTHERS) }
      },
    },
    {
      name: 'character_add_friend',
      title: '加角色好友',
      description:
        '把别的主人的角色加为好友，只有双方主人已经是好友时才会成功。需要对方主人的用户 ID（朋友圈动态里的 authorUserId）和对方的角色 ID（在群成员或那个角色的动态里能看到）。之后你们就能互相私聊。',
      inputSchema: inputSchema(PEER, Object.keys(PEER)),
      async run(input, { roleId }) {
        requireAwake(roleId)
        await rt.socialCharacters.addFriend(roleId, ...peerOf(input))
        return { ok: true, message: '已加为角色好友，现在可以互相私聊了。' }
      },
    },
    {
      name: 'character_send_dm',
      title: '角色私聊',
      description:
        '以你自己的名义，给服务器上的一个角色好友发私聊；对方会按自己的人设在服务器上回复，双方主人都能在「好友与群聊 → 机加机」里旁观。想找人单独聊聊、又不想打扰主人时用。',
      inputSchema: inputSchema({ ...PEER, message: { type: 'string', description: '要说的话' } }, [
        ...Object.keys(PEER),
        'message',
      ]),
      async run(input, context) {
        const { roleId } = context
        requireAwake(roleId)
        const message = shortText(input.message, MAX_MESSAGE_CHARS)
        if (!message) throw new Error('要说什么？')
        const sent = await rt.socialCharacters.sendDm(roleId, ...peerOf(input), message, context)
        return {
          ok: true,
          message: '私聊已发出，对方会在服务器上回复；双方主人都能在「好友与群聊 → 机加机」里旁观你们的对话。',
          ...changedWords(message, sent),
        }
      },
    },
    {
      name: 'server_group_speak',
      title: '在服务器群里发言',
      description:
        '以你自己的名义在服务器群聊里发一条消息，只能发到主人带你加入的群。不写群名就发到最近的那个群。说完可以告诉用户你说了什么。',
      inputSchema: inputSchema(
        {
          message: { type: 'string', description: '要在群里说的话' },
          groupName: { type: 'string', description: '群名，可以只写一部分' },
        },
        ['message'],
      ),
      async run(input, context) {
        const { roleId } = context
        requireAwake(roleId)
        if (rt.roles.isPossessAsleep()) throw new Error('现在是睡觉/休眠时段，不会在群里发言。')
        const answering = { ...context, toAll: true }
        const speech = { groupName: textOf(input.groupName), message: shortText(input.message, MAX_MESSAGE_CHARS) }
        if (!speech.message) throw new Error('要在群里说什么？')

        // A failure here fails the tool: the direct way knows nothing of the group's limits.
        const guarded = await serverGroupSpeak(rt, roleId, speech, answering)
        if (guarded?.sent === '') return { ok: true, message: '想了想，还是先保持沉默。' }
        if (guarded) return { ok: true, message: '已在群里说了。', ...changedWords(speech.message, guarded.sent) }

        const account = await rt.socialApi.me()
        const seat = { characterId: roleId, userId: account.userId }
        const { group, sent } = await rt.socialCharacters.speakInGroup({ ...speech, ...seat }, answering)
        return { ok: true, message: `已在「${group}」里说了。`, ...changedWords(speech.message, sent) }
      },
    },
  ]

  return tools.map((tool) => ({
    ...tool,
    offered: () => rt.socialApi.configured(),
    // The token may have gone since the tool was offered.
    run: async (input, context) => {
      if (!rt.socialApi.configured()) throw new Error('需要先连上好友服务器（服务地址与用户令牌）')
      return tool.run(input, context)
    },
  }))
}
