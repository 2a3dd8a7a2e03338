import type { ChatMessage } from '#src/agent/types'
import { notesTellOfMinor } from '#src/relations/minor-notes-rules'
import { ownMinorWords } from '#src/relations/own-words-rules'
import { logFailure } from '../log-failure'
import type { Runtime } from '../runtime'

const BEGINNING = '用户说：'

const isKnown = (line: string): boolean => line.startsWith(BEGINNING) && notesTellOfMinor(line, [])

/**
 * A child rarely fills in a profile; it tells its age in passing. From then on that stands in the shared memory, where
 * the rule for minors finds it for every role, and the user sees it. Whoever is asked next is asked under that rule.
 */
export const heedOwnWords = (rt: Runtime, said: string, before?: string): void => {
  const words = ownMinorWords(said, before)
  const { sharedMemory } = rt.records.settings()
  if (!words || sharedMemory.content.split('\n').some(isKnown)) return
  const content = [sharedMemory.content, BEGINNING + words].filter(Boolean).join('\n')
  void logFailure('[minors]', () => rt.saveSettings({ sharedMemory: { ...sharedMemory, content } }))
}

/** The message stands in its chat already. */
export const heedMessage = (rt: Runtime, { conversationId, id, role, event, content }: ChatMessage): void => {
  if (role !== 'user' || event) return
  const chat = rt.conversations.conversationMessages(conversationId)
  heedOwnWords(rt, content, chat[chat.findIndex((message) => message.id === id) - 1]?.content)
}
