import { chatViewMessages } from '../agent/history/history-window-rules'
import type { Runtime } from '../runtime/runtime'

/** What was said last in a chat. */
export interface ConversationPreview {
  role: 'user' | 'assistant'
  content: string
  createdAt: number
}

export const getConversationPreview = (rt: Runtime, conversationId: string): ConversationPreview | null => {
  const { messages } = rt.messages.inChat(conversationId)
  for (let at = messages.length - 1; at >= 0; at--) {
    const message = messages[at]!
    const [shown] = rt.phone.platform === 'web' ? [message] : chatViewMessages([message])
    const content = shown?.content.trim() || (shown?.image ? '[图片]' : '')
    if (content) return { role: message.role, content, createdAt: message.createdAt }
  }
  return null
}
