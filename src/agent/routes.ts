import { deepClone } from '#src/runtime/basics/clone-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import type { Routes } from '#src/runtime/local-router'
import type { Runtime } from '#src/runtime/runtime'
import { followMessage } from './turn/chat-title-rules'
import { runChatTurn } from './turn/chat-turn'
import type { ChatSendPayload, Conversation } from './types'

/** Reply versions hold whole chats; lists do without them. */
const withoutVersions = ({ branchPoints: _, ...conversation }: Conversation): Conversation => deepClone(conversation)

export const createChatRoutes = (rt: Runtime): Routes => {
  const ownConversation = (id: string) => {
    const conversation = rt.conversations.findConversation(id)
    if (conversation?.characterId !== rt.roles.activeRoleId()) throw new Error('会话不存在')
    return conversation
  }

  return {
    'GET /conversations': () =>
      rt.records
        .db()
        .conversations.filter(({ characterId }) => characterId === rt.roles.activeRoleId())
        .map(withoutVersions)
        .sort((one, other) => other.updatedAt - one.updatedAt),

    'GET /conversations/<id>': async ({ id }) => {
      await rt.conversations.enterConversationRole(id)
      return rt.conversations.readConversation(id)
    },

    'DELETE /conversations/<id>': async ({ id }) => {
      const chat = ownConversation(id)
      await rt.wallet.deleteReturningTransfers(id, () => {
        const db = rt.records.db()
        db.conversations = db.conversations.filter((conversation) => conversation.id !== id)
        const gone = rt.messages.remove((message) => message.conversationId === id)
        for (const { content } of gone) followMessage(db, chat, content)
      })
      return { ok: true }
    },

    'PATCH /conversations/<id>': async ({ id, body }) => {
      const conversation = ownConversation(id)
      if (typeof body.title === 'string') conversation.title = cutText(body.title, 60)
      await rt.records.persistDb()
      return withoutVersions(conversation)
    },

    'POST /chat': async ({ body }) => {
      const { message, image, transfer, conversationId, localDate } = body as ChatSendPayload
      return runChatTurn(rt, { message, image, transfer, conversationId, localDate }, {}, { whole: true })
    },
  }
}
