import type { ChatMessage } from '#src/agent/types'
import { withOwnWords } from '#src/relations/minors/child-hint-rules'
import { childTalkIn, HEARD } from '#src/relations/minors/child-talk-rules'
import { keptWords, ownMinorWords } from '#src/relations/minors/own-words-rules'
import { localToday } from '../basics/date-rules'
import { cutText } from '../basics/text-rules'
import { logFailure } from '../log-failure'
import type { Runtime } from '../runtime'
import type { SettingsPatch } from '../types'

const keep = (rt: Runtime, patch: SettingsPatch): void => void logFailure('[minors]', () => rt.saveSettings(patch))

const ownLines = (rt: Runtime): string[] => rt.records.settings().sharedMemory.content.split('\n').map(keptWords)

const isKnownMinor = (rt: Runtime): boolean => ownLines(rt).some((words) => ownMinorWords(words) !== '')

/**
 * A child rarely fills in a profile; it tells its age in passing. From then on that stands in the shared memory, where
 * the rule for minors finds it for every role, and the user is told. `before` is what was said to him last.
 */
export const heedOwnWords = (rt: Runtime, said: string, before = ''): void => {
  const words = ownMinorWords(said, before)
  if (!words || isKnownMinor(rt)) return
  const day = localToday(rt.phone.clock.now())
  keep(rt, { ...withOwnWords(rt.records.settings(), words), childHint: { day, words, isPlain: true } })
}

/** The message stands in its chat already. */
export const heedMessage = (rt: Runtime, { conversationId, id, role, event, content }: ChatMessage): void => {
  if (role !== 'user' || event) return
  const chat = rt.conversations.conversationMessages(conversationId)
  // From the newest on: a chat may hold years.
  let at = chat.length - 1
  while (at >= 0 && chat[at]!.id !== id) at -= 1
  while (at >= 0 && (chat[at]!.role !== 'assistant' || chat[at]!.event)) at -= 1
  heedOwnWords(rt, content, chat[at]?.content)
}

const HINT_LENGTH = 20

/**
 * Whoever writes as a child does is asked, once, whether he is 18. Until he has answered, the rule for minors holds.
 * What he said stands where no role reads it.
 */
export const heedTone = (rt: Runtime, conversationId: string): void => {
  if (rt.records.settings().childHint || isKnownMinor(rt)) return
  const chat = rt.conversations.conversationMessages(conversationId)
  const said: string[] = []
  for (let at = chat.length - 1; at >= 0 && said.length < HEARD; at -= 1) {
    const { role, event, content } = chat[at]!
    if (role === 'user' && !event) said.push(content)
  }
  const words = childTalkIn(said)
  if (words) keep(rt, { childHint: { day: localToday(rt.phone.clock.now()), words: cutText(words, HINT_LENGTH) } })
}

/** What an earlier version took for a child's words, and this one does not believe, asks as well: nobody is let in unasked. */
export const askOverOldWords = (rt: Runtime): void => {
  if (rt.records.settings().childHint || isKnownMinor(rt)) return
  const words = ownLines(rt).find(Boolean)
  if (words) keep(rt, { childHint: { day: localToday(rt.phone.clock.now()), words } })
}
