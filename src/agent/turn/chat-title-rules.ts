import { cutText } from '#src/runtime/basics/text-rules'
import type { AgentDb } from '#src/runtime/types'
import type { ChatMessage, Conversation } from '../types'

/** A chat is called by how its first message begins. */
export const titleFrom = (text: string): string => cutText(text, 24)

export const continuedTitle = (title: string): string => `${title || '对话'} · 续聊`

/**
 * The home shows titles to whoever looks on. So when the message that a chat is called by has changed or gone, the
 * title follows, and so do those of the chats that continue it. Without one, the user's next message names the chat.
 * Whoever says 早安 every day may delete one of them: the chat is still called by the others.
 */
export const followMessage = (
  { conversations, messages }: Pick<AgentDb, 'conversations' | 'messages'>,
  chat: Conversation,
  before: string,
  after = '',
): void => {
  const [old, title] = [titleFrom(before), titleFrom(after)]
  const isStillSaid = ({ conversationId, role, content }: ChatMessage) =>
    conversationId === chat.id && role === 'user' && titleFrom(content) === old
  if (!old || chat.title !== old || messages.some(isStillSaid)) return
  chat.title = title
  const ofRole = conversations.filter(({ characterId }) => characterId === chat.characterId)
  // It may be another one of that name that was continued.
  if (ofRole.some((one) => one.title === old)) return
  for (const one of ofRole) {
    const continued = one.title.startsWith(old) && one.title.slice(old.length)
    if (continued && /^(?: · 续聊)+$/.test(continued)) one.title = title && `${title}${continued}`
  }
}
