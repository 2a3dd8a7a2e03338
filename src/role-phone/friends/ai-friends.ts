import type { ChatMessage } from '#src/agent/types'
import { logFailure } from '#src/runtime/log-failure'
import { isDormant } from '#src/runtime/role/role-rules'
import { fillUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import { removeAiFriendships } from '../role-references'
import type { AiFriendRow, AiFriendship, PrivateLine } from '../types'
import { aiFriendshipsOf, findAiFriendship, haveMet, isCoolingDown, otherMember, USER_ROW } from './friendship-rules'

/** Roles that have met become friends, and chat on their phones without the user. No trigger waits, and none fails. */
export interface AiFriends {
  /** The role may turn to every other one that the text names. */
  triggerMentionChats(roleId: string, text: string): void
  /** Every two of these may have a chat. Ids of others than roles are passed over. */
  triggerPairChats(roleIds: string[]): void
  /** The user among them; the latest chat first. */
  listAiFriends(roleId: string): AiFriendRow[]
  getAiPrivateChatMessages(roleId: string, friendshipId: string): PrivateLine[]
  /** The user writes in the role's name. Resolves once the friend has answered, or has failed to. */
  sendAsAiFriend(roleId: string, friendshipId: string, text: string): Promise<{ ok: true }>
  deleteAiPrivateChatMessages(friendshipId: string, messageIds: string[]): Promise<{ ok: true; removed: number }>
  removeAiFriendship(friendshipId: string): Promise<{ ok: true; removed: number }>
}

const privateChat = () => import('./private-chat')

const wordsOf = ({ content, image }: ChatMessage): string => content || (image ? '[图片]' : '')

export const createAiFriends = (rt: Runtime): AiFriends => {
  const busyPairs = new Set<string>()

  const isAwake = (roleId: string): boolean => {
    const role = rt.roles.findRole(roleId)
    return role !== undefined && !isDormant(role)
  }

  const ensureAiFriendship = async (oneId: string, otherId: string): Promise<AiFriendship | undefined> => {
    const db = rt.records.db()
    const known = findAiFriendship(db, oneId, otherId)
    if (known || !haveMet(db, oneId, otherId)) return known
    const memberIds = [oneId, otherId]
    const friendship = { id: `friend_${rt.newId()}`, memberIds, createdAt: rt.phone.clock.now(), lastChatAt: 0 }
    db.aiFriendships.push(friendship)
    for (const roleId of memberIds) await rt.phoneRecords.ensurePhonePasscode(roleId)
    await rt.records.persistDb()
    return friendship
  }

  const maybeStartAiChat = (oneId: string, otherId: string): void => {
    const { aiPhoneEnabled, aiFriendAutoChatEnabled } = rt.records.settings()
    if (!aiPhoneEnabled || !aiFriendAutoChatEnabled || oneId === otherId) return
    const pair = JSON.stringify([oneId, otherId].sort())
    if (!isAwake(oneId) || !isAwake(otherId) || busyPairs.has(pair)) return
    busyPairs.add(pair)
    void logFailure('[ai-phone-trigger]', async () => {
      const friendship = await ensureAiFriendship(oneId, otherId)
      if (!friendship || isCoolingDown(friendship, rt.records.settings(), rt.phone.clock.now())) return
      await (await privateChat()).runAiPrivateChat(rt, friendship.id)
    }).then(() => busyPairs.delete(pair))
  }

  const chatWithUser = (roleId: string): ChatMessage[] => {
    const conversation = rt.conversations.latestConversation(roleId)
    return conversation ? rt.conversations.conversationMessages(conversation.id).filter(({ event }) => !event) : []
  }

  const friendRows = (roleId: string): AiFriendRow[] => {
    const userName = rt.roles.userNameFor(rt.roles.findRole(roleId))
    const friendships = aiFriendshipsOf(rt.records.db(), roleId)
    const lastLines = new Map<string, ChatMessage | undefined>(friendships.map(({ id }) => [id, undefined]))
    for (const line of rt.records.db().messages)
      if (lastLines.has(line.conversationId)) lastLines.set(line.conversationId, line)
    return friendships.map((friendship) => {
      const otherId = otherMember(friendship, roleId)
      const other = rt.roles.findRole(otherId)
      const last = lastLines.get(friendship.id)
      return {
        friendshipId: friendship.id,
        otherId,
        otherName: other ? rt.roles.profileName(otherId) : '（角色已删除）',
        otherAvatar: other?.character.avatar ?? '',
        lastMessage: fillUserName(last?.content ?? '', userName),
        lastAt: last?.createdAt || friendship.createdAt,
        isUser: false,
      }
    })
  }

  const userRows = (roleId: string): AiFriendRow[] => {
    const character = rt.roles.findRole(roleId)?.character
    if (!character) return []
    const [last] = chatWithUser(roleId).slice(-1)
    return [
      {
        friendshipId: USER_ROW,
        otherId: USER_ROW,
        otherName: character.assistantRemark || character.userName || '你',
        otherAvatar: character.userAvatar,
        lastMessage: last ? wordsOf(last) : '',
        lastAt: last?.createdAt ?? 0,
        isUser: true,
      },
    ]
  }

  return {
    triggerMentionChats(roleId, text) {
      for (const { id, character } of rt.records.settings().profiles) {
        const name = character.name.trim()
        if (name.length >= 2 && text.includes(name)) maybeStartAiChat(roleId, id)
      }
    },

    triggerPairChats(roleIds) {
      const ids = [...new Set(roleIds)]
      for (const [at, oneId] of ids.entries()) for (const otherId of ids.slice(at + 1)) maybeStartAiChat(oneId, otherId)
    },

    listAiFriends: (roleId) => [...friendRows(roleId), ...userRows(roleId)].sort((a, b) => b.lastAt - a.lastAt),

    getAiPrivateChatMessages(roleId, friendshipId) {
      const role = rt.roles.findRole(roleId)
      if (friendshipId !== USER_ROW) {
        const userName = rt.roles.userNameFor(role)
        return rt.conversations
          .conversationMessages(friendshipId)
          .map((line) => ({ ...line, content: fillUserName(line.content, userName) }))
      }
      return chatWithUser(roleId).map((message) => {
        const ofUser = message.role === 'user'
        return {
          id: message.id,
          senderId: ofUser ? USER_ROW : roleId,
          senderName: ofUser ? role?.character.userName || '你' : role?.character.name || '',
          content: wordsOf(message),
          createdAt: message.createdAt,
        }
      })
    },

    async sendAsAiFriend(roleId, friendshipId, text) {
      await (await privateChat()).sendAsAiFriend(rt, roleId, friendshipId, text)
      return { ok: true }
    },

    async deleteAiPrivateChatMessages(friendshipId, messageIds) {
      if (!friendshipId || friendshipId === USER_ROW) throw new Error('这段对话不能从这里删')
      const ids = new Set(messageIds.filter(Boolean))
      if (!ids.size) return { ok: true, removed: 0 }
      const gone = rt.messages.remove(({ conversationId, id }) => conversationId === friendshipId && ids.has(id))
      await rt.records.persistDb()
      return { ok: true, removed: gone.length }
    },

    async removeAiFriendship(friendshipId) {
      if (!friendshipId || friendshipId === USER_ROW) throw new Error('这一条不能从这里删')
      const removed = removeAiFriendships(rt, ({ id }) => id === friendshipId)
      if (removed) await rt.records.persistDb()
      return { ok: true, removed }
    },
  }
}
