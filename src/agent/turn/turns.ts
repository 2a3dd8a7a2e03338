import type { ChatSendPayload, ChatStreamCallbacks, ChatTurnResult, Conversation } from '../types'

/** What a person does with a chat. A turn belongs to its conversation's role from first to last. */
export interface Turns {
  chatStream(payload: ChatSendPayload, callbacks?: ChatStreamCallbacks): Promise<ChatTurnResult>
  regenerateReply(conversationId: string, messageId: string, callbacks?: ChatStreamCallbacks): Promise<ChatTurnResult>
  editMessageAndResend(
    conversationId: string,
    messageId: string,
    text: string,
    callbacks?: ChatStreamCallbacks,
  ): Promise<ChatTurnResult>
  continueReply(conversationId: string, callbacks?: ChatStreamCallbacks): Promise<ChatTurnResult>
  switchBranch(conversationId: string, anchorKey: string, index: number): Promise<Conversation>
  deleteBranch(conversationId: string, anchorKey: string, index: number): Promise<Conversation>
  /** One task after another for each conversation. */
  runInConversationQueue<T>(key: string, task: () => Promise<T>): Promise<T>
}
