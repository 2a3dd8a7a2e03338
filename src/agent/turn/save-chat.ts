import { messageOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'

/** Most of what cannot be stored is taken back. A message stays, and is stored with the next save that works. */
export const saveChat = (rt: Runtime, conversationId: string): Promise<void> =>
  rt.records.persistDb().catch((error) => {
    const words = `${messageOf(error)}。这条消息还在，先别关掉 App`
    throw Object.assign(new Error(words), { cause: error, unsavedIn: conversationId })
  })
