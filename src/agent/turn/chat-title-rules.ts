import { cutText } from '#src/runtime/basics/text-rules'
import type { Conversation } from '../types'

/** A chat is called by how its first message begins. */
export const titleFrom = (text: string): string => cutText(text, 24)

export const continuedTitle = (title: string): string => `${title || '对话'} · 续聊`

/**
 * The home shows titles to whoever looks on. So when a message changes or goes, the chat that is called by it follows,
 * and so do those that continue it. Without a title, the user's next message gives the next one.
 */
export const followMessage = (
  conversations: Conversation[],
  { id, characterId }: Conversation,
  before: string,
  after = '',
): void => {
  const [old, title] = [titleFrom(before), titleFrom(after)]
  if (!old) return
  for (const one of conversations) {
    if (one.characterId !== characterId || !one.title.startsWith(old)) continue
    const rest = one.title.slice(old.length)
    if (rest ? /^(?: · 续聊)+$/.test(rest) : one.id === id) one.title = title && `${title}${rest}`
  }
}
