import type { ProviderConfig } from '../../runtime/types'
import type { ChatMessage, Conversation } from '../types'

export interface HistoryRequest {
  conversationId: string
  /** The messages that the reply answers, oldest first; an edited one may stand at the end with its new text. */
  history: ChatMessage[]
  provider: ProviderConfig
  signal?: AbortSignal
  /** What the system prompt costs already. */
  promptTokens: number
}

/** Long conversations on Android: older messages become a summary, or a new conversation goes on from one. */
export interface Summaries {
  /**
   * The messages to send, and a text for the end of the system prompt. Fails when the turn was cancelled, or the chat
   * or its role changed meanwhile; a summary that fails only leaves a notice.
   */
  compactAndroidHistory(request: HistoryRequest): Promise<{ history: ChatMessage[]; prompt: string }>
  /** Answers the new conversation; it may take minutes. */
  continueAndroidConversation(conversationId: string, signal?: AbortSignal): Promise<Conversation>
  /** Why the last summary failed; empty when all is well. */
  getAndroidContextNotice(conversationId: string): string
}
