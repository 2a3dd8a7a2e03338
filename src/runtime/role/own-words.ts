import type { ChatMessage } from '#src/agent/types'
import { ownHint } from '#src/relations/own-hints-rules'
import { keepsMinorWords, keptLine, ownMinorWords } from '#src/relations/own-words-rules'
import { localToday } from '../basics/date-rules'
import { cutText } from '../basics/text-rules'
import { logFailure } from '../log-failure'
import type { Runtime } from '../runtime'
import type { SettingsPatch } from '../types'

/** What was said before, the newest last: by the user, and to him. */
interface Before {
  earlier?: string[]
  heard?: string | undefined
}

const HINT_LENGTH = 20

/**
 * A child rarely fills in a profile; it tells its age in passing. From then on that stands in the shared memory, where
 * the rule for minors finds it for every role, and the user sees it. What only sounds like a child is kept where no role
 * reads it, until the user's profile states an age. Whoever is asked next is asked under that rule.
 */
export const heedOwnWords = (rt: Runtime, said: string, { earlier = [], heard }: Before = {}): void => {
  const { sharedMemory, childHint } = rt.records.settings()
  const keep = (patch: SettingsPatch) => void logFailure('[minors]', () => rt.saveSettings(patch))
  if (sharedMemory.content.split('\n').some(keepsMinorWords)) return
  const words = ownMinorWords(said, heard, earlier.at(-1))
  const hint = words || childHint ? '' : ownHint(said, earlier)
  const content = [sharedMemory.content, keptLine(words)].filter(Boolean).join('\n')
  if (words) keep({ sharedMemory: { ...sharedMemory, content } })
  if (hint) keep({ childHint: { day: localToday(rt.phone.clock.now()), words: cutText(hint, HINT_LENGTH) } })
}

const EARLIER_MESSAGES = 5

/** The message stands in its chat already. */
export const heedMessage = (rt: Runtime, { conversationId, id, role, event, content }: ChatMessage): void => {
  if (role !== 'user' || event) return
  const chat = rt.conversations.conversationMessages(conversationId)
  const at = chat.findIndex((message) => message.id === id)
  // From the newest on: a chat may hold years.
  const saidBy = (speaker: ChatMessage['role'], most: number): string[] => {
    const said: string[] = []
    for (let before = at - 1; before >= 0 && said.length < most; before -= 1) {
      const message = chat[before]!
      if (message.role === speaker && !message.event) said.unshift(message.content)
    }
    return said
  }
  heedOwnWords(rt, content, { earlier: saidBy('user', EARLIER_MESSAGES), heard: saidBy('assistant', 1)[0] })
}
