import type { Runtime } from '#src/runtime/runtime'
import type { ChatMessage, ToolContext } from '../types'

type Fields = Omit<ChatMessage, 'id' | 'conversationId' | 'characterId' | 'createdAt'>

export const newMessage = (rt: Runtime, { conversationId, roleId }: ToolContext, fields: Fields): ChatMessage => ({
  id: rt.newId(),
  conversationId,
  characterId: roleId,
  ...fields,
  createdAt: rt.phone.clock.now(),
})
