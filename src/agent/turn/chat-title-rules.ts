import { cutText } from '#src/runtime/basics/text-rules'
import type { Conversation } from '../types'

/** A chat is called by how its first message begins. */
export const titleFrom = (text: string): string => cutText(text, 24)

export const continuedTitle = (title: string): string => `${title || '对话'} · 续聊`

/**
 * The home shows titles to whoever looks on. So when the message that a chat is called by changes or goes, the title
 * follows, and so do those of the chats that continue it. Without one, the user's next message names the chat.
 */
export const followMessage = (conversations: Conversation[], chat: Conversation, before: string, after = ''): void => {
  const [old, title] = [titleFrom(before), titleFrom(after)]
  if (!old || chat.title !== old) return
  chat.title = title
  for (const one of conversations) {
    const continued = one.characterId === chat.characterId && one.title.startsWith(old) && one.title.slice(old.length)
    if (continued && /^(?: · 续聊)+$/.test(continued)) one.title = title && `${title}${continued}`
  }
}
