import type { ChatMessage } from '#src/agent/types'
import { keepsMinorWords, keptLine, ownMinorWords } from '#src/relations/own-words-rules'
import { logFailure } from '../log-failure'
import type { Runtime } from '../runtime'

/**
 * A child rarely fills in a profile; it tells its age in passing. From then on that stands in the shared memory, where
 * the rule for minors finds it for every role, and the user sees it. Whoever is asked next is asked under that rule.
 */
export const heedOwnWords = (rt: Runtime, said: string, before?: string): void => {
  const words = ownMinorWords(said, before)
  const { sharedMemory } = rt.records.settings()
  if (!words || sharedMemory.content.split('\n').some(keepsMinorWords)) return
  const content = [sharedMemory.content, keptLine(words)].filter(Boolean).join('\n')
  void logFailure('[minors]', () => rt.saveSettings({ sharedMemory: { ...sharedMemory, content } }))
}

/** The message stands in its chat already. */
export const heedMessage = (rt: Runtime, { conversationId, id, role, event, content }: ChatMessage): void => {
  if (role !== 'user' || event) return
  const chat = rt.conversations.conversationMessages(conversationId)
  const at = chat.findIndex((message) => message.id === id)
  const heard = chat.slice(0, at).filter((message) => message.role === 'assistant')
  heedOwnWords(rt, content, heard.pop()?.content)
}
