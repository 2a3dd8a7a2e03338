import { countUnanswered } from '#src/agent/history/history-window-rules'
import type { ChatMessage } from '#src/agent/types'
import { withoutFiles } from '#src/chat/text/file-text-rules'
import { isOpenDoubt, withOwnWords } from '#src/relations/minors/child-hint-rules'
import { childTalkIn, HEARD } from '#src/relations/minors/child-talk-rules'
import { cardToRead } from '#src/relations/minors/minor-rules'
import {
  AGE_QUESTION,
  ageIn,
  CARD_QUESTION,
  isChildsWord,
  keptWords,
  mayTellAge,
  parseAgeAnswer,
  plainAgeIn,
  talkToRead,
} from '#src/relations/minors/own-words-rules'
import { orAborted } from '../basics/aborted'
import { localToday } from '../basics/date-rules'
import { cutText, djb2 } from '../basics/text-rules'
import { within } from '../basics/within'
import { logFailure } from '../log-failure'
import { createQueue, type Queue } from '../queue'
import type { Runtime } from '../runtime'
import type { SettingsPatch } from '../types'
import { canRoleAct } from './role-rules'

const keep = (rt: Runtime, patch: SettingsPatch): void => void logFailure('[minors]', () => rt.saveSettings(patch))

const ownLines = (rt: Runtime): string[] => rt.records.settings().sharedMemory.content.split('\n').map(keptWords)

const agesTold = (rt: Runtime): string[] => ownLines(rt).filter(ageIn)

const isKnownMinor = (rt: Runtime): boolean => agesTold(rt).length > 0

/** From now on it stands in the shared memory, where the rule for minors finds it for every role; the user is told. */
const believe = (rt: Runtime, words: string): void => {
  // Against an age of 18 in the profile a 高三 that he told before holds nothing, unlike a child's word.
  if (agesTold(rt).some((line) => isChildsWord(line) || !isChildsWord(words))) return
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

type Said = Pick<ChatMessage, 'role' | 'content'>

const beingRead = new WeakMap<Runtime, Set<Said>>()

/** He may just have said that he is a child: until that is known, whatever is asked has the rule for minors. */
export const isAgeAwaited = (rt: Runtime): boolean => !!beingRead.get(rt)?.size

const ask = async (rt: Runtime, roleId: string, question: string, text: string, signal?: AbortSignal) => {
  const role = rt.roles.requireRole(roleId)
  const quick = { ...role, provider: { ...role.provider, thinkingEnabled: false } }
  return parseAgeAnswer((await rt.models.askAsCharacter(quick, question, text, 'own-age', { signal })).text)
}

/**
 * A child rarely fills in a profile; it tells its age in passing. The role's own model reads the talk. Models err, so it
 * is believed only where `told`, which the user has said in it, says the same by itself; else he is asked.
 */
const readAge = async (rt: Runtime, roleId: string, talk: Said[], told: Said[], signal?: AbortSignal) => {
  const question = talkToRead(talk, localToday(rt.phone.clock.now()))
  const said = told.map(({ content }) => withoutFiles(content))
  const plain = said.map((words) => plainAgeIn(words)).find(Boolean) ?? ''
  const open = beingRead.get(rt) ?? new Set()
  beingRead.set(rt, open)
  for (const message of told) open.add(message)
  try {
    const answer = await ask(rt, roleId, AGE_QUESTION, question, signal)
    if (answer === '1' && plain) believe(rt, plain)
    else if (answer !== '3') askOver(rt, () => said.map(ageIn).find(Boolean) ?? said[0]!)
  } catch (error) {
    askOver(rt, () => plain)
    throw error
  } finally {
    for (const message of told) open.delete(message)
  }
}

const cardQueues = new WeakMap<Runtime, Queue>()

/** A card may call the role a child in more words than any list knows. The role's own model reads it, once. */
const readCard = (rt: Runtime, roleId: string, signal?: AbortSignal): Promise<void> => {
  const inTurn = cardQueues.get(rt) ?? createQueue()
  cardQueues.set(rt, inTurn)
  const read = async () => {
    const card = cardToRead(rt.roles.requireRole(roleId).character)
    if (!card) return
    const isChild = (await ask(rt, roleId, CARD_QUESTION, card, signal)) !== '3'
    rt.roles.patchCharacter(roleId, { cardAge: { card: djb2(card), isChild } })
    void logFailure('[minors]', () => rt.records.persistSettings())
  }
  return orAborted(signal, inTurn(roleId, read))
}

/** A role also posts, and writes into its phone, before anybody has talked to it. */
export const readCards = async (rt: Runtime): Promise<void> => {
  for (const role of [...rt.records.settings().profiles]) {
    if (canRoleAct(role)) await logFailure('[minors]', () => readCard(rt, role.id))
  }
}

/** Once he is asked, or has answered, only a plain word tells more; a known child tells nothing new. */
const mayTellNews = (rt: Runtime, said: string, before?: string, read?: string[]): boolean => {
  if (agesTold(rt).some(isChildsWord)) return false
  const { childHint } = rt.records.settings()
  return childHint?.ofAge || isOpenDoubt(childHint) ? plainAgeIn(said) !== '' : mayTellAge(said, before, read)
}

/** What he says outside of chats. `before` is what was said to him last. */
export const heedOwnWords = (rt: Runtime, said: string, before = ''): void => {
  if (!mayTellNews(rt, said, before)) return
  const told: Said = { role: 'user', content: said }
  const talk: Said[] = [{ role: 'assistant', content: before }, told]
  void logFailure('[minors]', () => readAge(rt, rt.roles.activeRoleId(), talk, [told]))
}

/** More than are ever said at once. */
const MOST_UNREAD = 10
const MESSAGES_REMEMBERED = 50

/** The message stands in its chat already. The next role to answer there reads it. */
export const heedMessage = (rt: Runtime, { conversationId, id, role, event, content }: ChatMessage): void => {
  if (role !== 'user' || event) return
  const chat = rt.conversations.conversationMessages(conversationId)
  // From the newest on: a chat may hold years.
  let at = chat.length - 1
  while (at >= 0 && chat[at]!.id !== id) at -= 1
  const db = rt.records.db()
  const read = chat
    .slice(Math.max(0, at - MESSAGES_REMEMBERED), Math.max(0, at))
    .filter((one) => one.role === 'user' && !one.event && !db.unreadAges?.includes(one.id))
    .map((one) => withoutFiles(one.content))
  while (at >= 0 && (chat[at]!.role !== 'assistant' || chat[at]!.event)) at -= 1
  if (mayTellNews(rt, withoutFiles(content), chat[at]?.content, read)) {
    db.unreadAges = [...(db.unreadAges ?? []), id].slice(-MOST_UNREAD)
  }
}

const MESSAGES_READ = 6
const LONGEST_WAIT_MS = 8000
/** Passes for a moment of thought. */
const LONGEST_SILENCE_MS = 2000

/**
 * Before roles answer; the first one reads the talk. Where the model takes longer, they answer under the rule for minors;
 * where it fails, the next turn asks again.
 */
export const heedTalk = async (
  rt: Runtime,
  roleIds: string[],
  chat: readonly ChatMessage[],
  { signal, inCall }: { signal?: AbortSignal; inCall?: boolean } = {},
): Promise<void> => {
  const isUnread = (message: ChatMessage) =>
    rt.records.db().unreadAges?.includes(message.id) && !beingRead.get(rt)?.has(message)
  const talk = chat.slice(-Math.max(MESSAGES_READ, countUnanswered(chat))).filter(({ event }) => !event)
  const told = talk.filter(isUnread)
  const readTold = async () => {
    if (!told.length) return
    await readAge(rt, roleIds[0]!, talk, told, signal)
    const db = rt.records.db()
    db.unreadAges = db.unreadAges?.filter((id) => !told.some((message) => message.id === id))
  }
  const works = [readTold, ...roleIds.map((id) => () => readCard(rt, id, signal))]
  const reading = Promise.all(works.map((work) => logFailure('[minors]', work)))
  await within(rt.phone.clock, inCall ? LONGEST_SILENCE_MS : LONGEST_WAIT_MS, reading)
  if (signal?.aborted) return
  for (const id of roleIds) {
    const role = rt.roles.findRole(id)
    const card = role && cardToRead(role.character)
    if (card) rt.roles.patchCharacter(id, { cardAge: { card: djb2(card) } })
  }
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
