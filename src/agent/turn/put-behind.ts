import type { Runtime } from '#src/runtime/runtime'
import type { ChatMessage } from '../types'

/** What the user has said since the role was asked stands behind its reply, and is still to be answered. */
export const putBehind = (rt: Runtime, reply: ChatMessage, asked: readonly ChatMessage[]): void => {
  const chat = rt.conversations.conversationMessages(reply.conversationId)
  const ids = new Set(asked.map(({ id }) => id))
  const newest = chat.map(({ id }) => ids.has(id)).lastIndexOf(true)
  const since = newest < 0 ? [] : chat.slice(newest + 1).filter(({ role, event }) => role === 'user' && !event)
  if (!since.length) return
  rt.messages.exchange(
    (message) => since.includes(message),
    since.map((message) => ({ ...message, createdAt: reply.createdAt })),
  )
}
