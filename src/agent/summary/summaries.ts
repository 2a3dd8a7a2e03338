import type { Runtime } from '#src/runtime/runtime'
import type { Conversation } from '../types'
import { type CompactHistory, compactAndroidHistory, type HistoryRequest } from './compact-history'
import { continueAndroidConversation } from './hand-off'

/** Long conversations on Android: older messages become a summary, or a new conversation goes on from one. */
export interface Summaries {
  /** Fails when the turn was cancelled, or the chat or its role changed meanwhile; never because of a summary. */
  compactAndroidHistory(request: HistoryRequest): Promise<CompactHistory>
  /** Answers the new conversation; it may take minutes. */
  continueAndroidConversation(conversationId: string, signal?: AbortSignal): Promise<Conversation>
}

export const createSummaries = (rt: Runtime): Summaries => ({
  compactAndroidHistory: (request) => compactAndroidHistory(rt, request),
  continueAndroidConversation: (conversationId, signal) => continueAndroidConversation(rt, conversationId, signal),
})
