import { deepClone } from '#src/runtime/basics/clone-rules'
import { deepFreeze } from '#src/runtime/basics/frozen-rules'
import type { Runtime } from '#src/runtime/runtime'
import { chatViewMessages } from './history/history-window-rules'
import { copyOfVersions } from './turn/version-rules'
import type { ChatMessage, Conversation, FullConversation, ToolContext } from './types'

/** The chats in the data record. Messages come in list order. */
export interface Conversations {
  findConversation(conversationId: string): Conversation | undefined
  /** Fails when it is gone. */
  requireConversation(conversationId: string): Conversation
  conversationMessages(conversationId: string): readonly ChatMessage[]
  /** Whosever it is, and whoever is the active role. Fails when it is gone. */
  readConversation(conversationId: string): FullConversation
  findMessageIndex(conversationId: string, messageId: string): { all: readonly ChatMessage[]; index: number }
  /** Fails when it is gone, or belongs to another role than the active one. */
  requireOwnConversation(conversationId: string): Conversation
  /** For tools that touch what one role keeps: fails in a chat with another one. */
  requireSameRole(context: ToolContext, refusal?: string): void
  /** Makes the conversation's role the active one. */
  enterConversationRole(conversationId: string): Promise<Conversation>
  /** A new one, with no message yet. Saves nothing. */
  beginConversation(roleId: string, title: string, at?: number): Conversation
  /** The role's conversation with the newest `updatedAt`. */
  latestConversation(roleId: string): Conversation | undefined
  /** Why the last summary of the active role's chat failed; empty when all is well. */
  getAndroidContextNotice(conversationId: string): string
}

export const createConversations = (rt: Runtime): Conversations => {
  const findConversation = (conversationId: string) =>
    rt.records.db().conversations.find((conversation) => conversation.id === conversationId)

  const conversationMessages = (conversationId: string) => rt.messages.inChat(conversationId).messages

  const requireConversation = (conversationId: string) => {
    const conversation = findConversation(conversationId)
    if (!conversation) throw new Error('这段会话已经不存在，请返回后重新选择')
    return conversation
  }

  return {
    findConversation,
    requireConversation,
    conversationMessages,

    readConversation(conversationId) {
      const { branchPoints, ...conversation } = requireConversation(conversationId)
      // Since the start they may not have been saved yet, and only that freezes them.
      const stored = conversationMessages(conversationId).map(deepFreeze)
      const messages = rt.phone.platform === 'web' ? stored : chatViewMessages(stored)
      return { ...deepClone(conversation), branchPoints: copyOfVersions(branchPoints), messages }
    },

    findMessageIndex(conversationId, messageId) {
      const all = conversationMessages(conversationId)
      return { all, index: all.findIndex((message) => message.id === messageId) }
    },

    requireOwnConversation(conversationId) {
      const conversation = findConversation(conversationId)
      if (!conversation) throw new Error('这段会话已经不存在')
      if (conversation.characterId !== rt.roles.activeRoleId()) {
        throw new Error('这段会话属于另一个角色，请返回会话列表重新打开')
      }
      return conversation
    },

    requireSameRole({ roleId, conversationId }, refusal = '角色已切换，请回到原角色后重试') {
      const conversation = findConversation(conversationId)
      if (conversation && conversation.characterId !== roleId) throw new Error(refusal)
    },

    async enterConversationRole(conversationId) {
      const conversation = findConversation(conversationId)
      if (!conversation) throw new Error('会话不存在')
      const roleId = conversation.characterId
      if (!roleId) throw new Error('这段旧会话没有角色归属，请先修复所属角色')
      if (!rt.roles.findRole(roleId)) throw new Error('这段会话所属的角色已经不存在')
      if (roleId !== rt.roles.activeRoleId()) await rt.roles.switchProfile(roleId)
      return conversation
    },

    beginConversation(roleId, title, at = rt.phone.clock.now()) {
      const { name, avatar } = rt.roles.requireRole(roleId).character
      const conversation: Conversation = {
        id: rt.newId(),
        characterId: roleId,
        characterName: name,
        characterAvatar: avatar,
        title,
        createdAt: at,
        updatedAt: at,
      }
      rt.records.db().conversations.push(conversation)
      return conversation
    },

    latestConversation: (roleId) =>
      rt.records
        .db()
        .conversations.filter((conversation) => conversation.characterId === roleId)
        .reduce<Conversation | undefined>(
          (latest, one) => (latest && latest.updatedAt >= one.updatedAt ? latest : one),
          undefined,
        ),

    getAndroidContextNotice(conversationId) {
      if (rt.phone.platform !== 'android') return ''
      const conversation = findConversation(conversationId)
      return (conversation?.characterId === rt.roles.activeRoleId() && conversation.androidContextNotice) || ''
    },
  }
}
