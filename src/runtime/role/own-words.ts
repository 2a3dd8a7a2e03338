import type { ChatMessage } from '#src/agent/types'
import { withoutFiles } from '#src/chat/text/file-text-rules'
import { isOpenDoubt, withOwnWords } from '#src/relations/minors/child-hint-rules'
import { childTalkIn, HEARD } from '#src/relations/minors/child-talk-rules'
import { isChildsWord, keptWords, mayBeMinorWords, ownMinorWords } from '#src/relations/minors/own-words-rules'
import { localToday } from '../basics/date-rules'
import { cutText } from '../basics/text-rules'
import { logFailure } from '../log-failure'
import type { Runtime } from '../runtime'
import type { SettingsPatch } from '../types'

const keep = (rt: Runtime, patch: SettingsPatch): void => void logFailure('[minors]', () => rt.saveSettings(patch))

const ownLines = (rt: Runtime): string[] => rt.records.settings().sharedMemory.content.split('\n').map(keptWords)

const plainLines = (rt: Runtime): string[] => ownLines(rt).filter((words) => ownMinorWords(words) !== '')

const isKnownMinor = (rt: Runtime): boolean => plainLines(rt).length > 0

/**
 * A child rarely fills in a profile; it tells its age in passing. From then on that stands in the shared memory, where
 * the rule for minors finds it for every role, and the user is told. `before` is what was said to him last.
 */
export const heedOwnWords = (rt: Runtime, said: string, before = ''): void => {
  const words = ownMinorWords(said, before)
  // Against an age of 18 in the profile a 高三 that he told before holds nothing, unlike a child's word.
  if (!words || plainLines(rt).some((line) => isChildsWord(line) || !isChildsWord(words))) return
  const settings = rt.records.settings()
  const day = localToday(rt.phone.clock.now())
  const childHint = { ...settings.childHint, day, words, isPlain: true }
  keep(rt, { ...withOwnWords(settings, words), childHint })
}

const HINT_LENGTH = 20

/**
 * The user is asked, once, whether he is 18. Until he has answered, the rule for minors holds. What he said stands where
 * no role reads it.
 */
const askOver = (rt: Runtime, wordsOf: () => string, isNoted?: boolean): void => {
  const { childHint } = rt.records.settings()
  if (childHint?.ofAge || isOpenDoubt(childHint) || isKnownMinor(rt)) return
  const words = wordsOf()
  const day = localToday(rt.phone.clock.now())
  if (words) keep(rt, { childHint: { day, words: cutText(words, HINT_LENGTH), isNoted } })
}

/** The message stands in its chat already. */
export const heedMessage = (rt: Runtime, { conversationId, id, role, event, content }: ChatMessage): void => {
  if (role !== 'user' || event) return
  const chat = rt.conversations.conversationMessages(conversationId)
  // From the newest on: a chat may hold years.
  let at = chat.length - 1
  while (at >= 0 && chat[at]!.id !== id) at -= 1
  while (at >= 0 && (chat[at]!.role !== 'assistant' || chat[at]!.event)) at -= 1
  const said = withoutFiles(content)
  const before = chat[at]?.content
  heedOwnWords(rt, said, before)
  askOver(rt, () => (mayBeMinorWords(said, before) ? said : ''))
}

/** What any role has noted of the user, as the user may have said it. */
const notedOfUser = (rt: Runtime): string => {
  const sign = rt.roles.minorSign(rt.roles.activeRoleId())
  const noted = rt.records.settings().profiles.map(({ id }) => rt.roles.notedOfUser(id))
  const words = sign?.isNoted ? sign.words : (noted.find(Boolean) ?? '')
  return words.replace(/^用户(?:说|的)?(?:自己|[她他])?/, '')
}

/** Whoever writes as a child does is asked as well. */
export const heedTone = (rt: Runtime, conversationId: string): void => {
  askOver(rt, () => {
    const chat = rt.conversations.conversationMessages(conversationId)
    const said: string[] = []
    for (let at = chat.length - 1; at >= 0 && said.length < HEARD; at -= 1) {
      const { role, event, content } = chat[at]!
      if (role === 'user' && !event) said.push(withoutFiles(content))
    }
    return childTalkIn(said)
  })
  askOver(rt, () => notedOfUser(rt), true)
}

/**
 * What an earlier version took for a child's words, and this one does not believe, asks as well: nobody is let in
 * unasked. It takes the place of what only sounded so, since the answer takes the line out.
 */
export const askOverOldWords = (rt: Runtime): void => {
  const { childHint } = rt.records.settings()
  if (childHint?.ofAge || isKnownMinor(rt)) return
  const words = ownLines(rt).find(Boolean)
  if (words && words !== childHint?.words) keep(rt, { childHint: { day: localToday(rt.phone.clock.now()), words } })
}
