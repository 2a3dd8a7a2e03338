import type { ProviderConfig } from '../../runtime/types'
import type { ChatMessage } from '../types'

/** Long conversations on Android: older messages become a summary, or a new conversation goes on from one. */
export interface Summaries {
  compactAndroidHistory(
    conversationId: string,
    provider: ProviderConfig,
    signal: AbortSignal | undefined,
    promptTokens: number,
  ): Promise<{ history: ChatMessage[]; prompt: string }>
  continueAndroidConversation(conversationId: string, signal?: AbortSignal): Promise<{ conversationId: string }>
  getAndroidContextNotice(conversationId: string): string
}
