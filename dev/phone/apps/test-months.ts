import type { ChatMessage } from '#src/agent/types'
import type { Runtime } from '#src/runtime/runtime'

/** What 林 has after months: a chat of 600 messages, and a full memory with lines of that length. Answers the chat's id. */
export const liveForMonths = (rt: Runtime, lineLength: number): string => {
  const { id: conversationId } = rt.conversations.beginConversation('lin', '你好')
  const said = (at: number): ChatMessage => ({
    id: `${at}`,
    conversationId,
    characterId: 'lin',
    role: at % 2 ? 'assistant' : 'user',
    content: '今天路上看见一只橘猫，蹲在便利店门口等人开门。',
    createdAt: at,
  })
  rt.messages.append(...Array.from({ length: 600 }, (_, at) => said(at)))
  rt.records.db().memoryEntries = Array.from({ length: 200 }, (_, at) => ({
    id: `${at}`,
    characterId: 'lin',
    content: `第${at}件事`.padEnd(lineLength, '：我喜欢下雨天在窗边看书'),
    source: 'user',
    createdAt: at,
  }))
  return conversationId
}
