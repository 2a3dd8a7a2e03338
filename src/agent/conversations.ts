import type { ChatMessage, Conversation } from './types'

/** The chats in the data record. Messages come in list order, as live objects. */
export interface Conversations {
  findConversation(conversationId: string): Conversation | undefined
  conversationMessages(conversationId: string): ChatMessage[]
  findMessageIndex(conversationId: string, messageId: string): { all: ChatMessage[]; index: number }
  /** Fails when it is gone, or belongs to another role than the active one. */
  requireOwnConversation(conversationId: string): Conversation
  /** Makes the conversation's role the active one. */
  enterConversationRole(conversationId: string): Promise<Conversation>
  insertAfterMessage(conversationId: string, messageId: string, message: ChatMessage): void
  /** The role's conversation with the newest `updatedAt`. */
  latestConversation(roleId: string): Conversation | undefined
}
