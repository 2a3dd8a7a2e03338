import { messageOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { ChatMessage, ToolExecution } from '../types'
import { deedsOf, lastingDeeds, withDeeds } from './unanswered-rules'

/** Most of what cannot be stored is taken back. A message stays, and is stored with the next save that works. */
export const saveChat = (rt: Runtime, conversationId: string): Promise<void> =>
  rt.records.persistDb().catch((error) => {
    const words = `${messageOf(error)}。这条消息还在，先别关掉 App`
    throw Object.assign(new Error(words), { cause: error, unsavedIn: conversationId })
  })

/** A reply has failed, but what its tools have done stays: whoever is asked again learns of it from that message. */
export const rememberDeeds = async (
  rt: Runtime,
  message: ChatMessage | undefined,
  executions: ToolExecution[],
): Promise<void> => {
  const deeds = lastingDeeds(executions)
  if (!message || !deeds.length) return
  rt.messages.update(
    ({ id }) => id === message.id,
    (now) => withDeeds(...deedsOf([now]), ...deeds),
  )
  await saveChat(rt, message.conversationId)
}
