import { chatViewMessages } from '#src/agent/history/history-window-rules'
import type { Runtime } from '#src/runtime/runtime'
import { eventText } from './history/history-view-rules'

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
    const { role, createdAt } = message
    // What the model reads of an event is not for the eyes.
    if (message.event) return { role, content: eventText(message.eventLabel), createdAt, event: true }
    const [shown] = rt.phone.platform === 'web' ? [message] : chatViewMessages([message])
    const content = shown?.content.trim() || (shown?.image ? '[图片]' : '')
    if (content) return { role, content, createdAt }
  }
  return null
}
