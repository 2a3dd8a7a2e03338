import type { Runtime } from '#src/runtime/runtime'
import { messageLine } from './history/history-view-rules'

/** What was said last in a chat. */
export interface ConversationPreview {
  role: 'user' | 'assistant'
  content: string
  createdAt: number
  /** It was not said, it happened. */
  event?: true
}

export const getConversationPreview = (rt: Runtime, conversationId: string): ConversationPreview | null => {
  const { messages } = rt.messages.inChat(conversationId)
  for (let at = messages.length - 1; at >= 0; at--) {
    const message = messages[at]!
    const { role, createdAt, event } = message
    const content = messageLine(message, rt.phone.platform)
    if (content) return { role, content, createdAt, ...(event && { event }) }
  }
  return null
}
