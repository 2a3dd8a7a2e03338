import type { ChatMessage } from '#src/agent/types'
import { cutText } from '#src/runtime/basics/text-rules'
import { listOf } from '#src/runtime/basics/value-rules'
import { randomBase36 } from '#src/runtime/ids'
import {
  fillRoleName,
  fillUserName,
  hasPlaceForUserName,
  longestFirst,
  personaOf,
  profileTexts,
  promptUserName,
  toldUserName,
} from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import { cleanReply } from '../groups/member-rules'
import { wordsForFew } from '../moments/few-readers-rules'
import { PERSONA_IN_ROSTER } from '../roster-tools'
import { CALLED_BY_ALL, shownUserName, withoutPrivateName, withShownUserName } from '../server/shown-name'
import { type Answering, buildPassOnQuestion, parsePassOnAnswer } from './pass-on-rules'
import {
  buildSelfCheckPrompt,
  clausesOf,
  filterPublicPersona,
  isReplayed,
  linesBeyond,
  linesRetold,
  longClausesOf,
  parseSelfCheck,
  saidClausesOf,
  selectPrivateRecalls,
} from './privacy-rules'

/**
 * What a role says to people beyond this phone. Its own words pass the check below. Its answers are written without
 * private knowledge instead: a refusal would itself tell strangers that they have guessed right.
 */

export interface Prompt {
  system: string
  user: string
}

export interface CheckedWords {
  draft: string
  publicFacts: string
  /** None of them may be repeated. */
  privateLines: string[]
  /** The user's own words. What repeats them is written anew: it may speak of what both did today. */
  toldLines?: string[]
  /** What the role may call the user. */
  userNames?: string[]
  /** Without it nobody can have asked for them. */
  answering?: Answering
  allowedMemoryIds: string[]
}

/** The role may say a name where the user said 我. The draft counts as it stands, too, since names like 宝宝 are words. */
const tellsOn = ({ draft, userNames = [], toldLines = [] }: CheckedWords): boolean => {
  const said = fillUserName(draft, 'TA')
  const named = userNames.filter((name) => said.includes(name))
  return [said, ...named.map((name) => said.replaceAll(name, 'TA'))].some(
    (words) => linesRetold(words, toldLines).length > 0,
  )
}

export type Verdict = { ok: true; draft: string; citedMemoryIds: string[] } | { ok: false; reason: string }

/** A reply task asks six times at most, which must stay within its lease. */
const MODEL_LIMIT_MS = 45_000
const REWRITE_TASK = '基于公开群上下文改写为不含任何私密细节的说法，只输出改写后的话。'
/** Models name the task before they do it: 好的，改写如下： */
const TASK_NAMED = /^[^\n:：]*改写[^\n:：]*[:：]\**/
const MINOR_CHECK = '群里有未成年人：草稿含任何性、身体暧昧或挑逗的内容时，decision 必须是 block。'

/** The role's own model, as it writes and checks what other people read, and with them these roles. */
export const openPublicVoice = (rt: Runtime, roleId: string, readerIds: string[]) => {
  const withMinor = [roleId, ...readerIds].some((id) => rt.roles.isWithMinor(id))

  const ask = async ({ system, user }: Prompt): Promise<string> => {
    const role = rt.roles.requireRole(roleId)
    const sessionKey = `group-memory-${roleId}-${randomBase36(rt.phone.random)}`
    const options = { timeLimitMs: MODEL_LIMIT_MS, participantIds: readerIds }
    return (await rt.models.askAsCharacter(role, system, user, sessionKey, options)).text
  }

  const judge = async (words: CheckedWords): Promise<Verdict> => {
    if (isReplayed(words.draft, words.privateLines)) return { ok: false, reason: 'near_replay' }
    if (tellsOn(words)) return { ok: false, reason: 'rewrite' }
    const { system, user } = buildSelfCheckPrompt(words)
    const answer = await ask({ system: withMinor ? `${system}\n${MINOR_CHECK}` : system, user }).catch(() => null)
    if (answer === null) return { ok: false, reason: 'check_error' }
    const { decision, parseError, citedMemoryIds } = parseSelfCheck(answer, words)
    if (decision === 'pass') return { ok: true, draft: words.draft, citedMemoryIds }
    return { ok: false, reason: parseError ? 'check_invalid' : decision }
  }

  /** What the user wants others to hear is private no more. Asked only where the words would be held back. */
  const exceptPassedOn = async (words: CheckedWords): Promise<CheckedWords> => {
    const { draft, publicFacts, privateLines, toldLines = [] } = words
    const question = buildPassOnQuestion(words.answering)
    if (!question || !(isReplayed(draft, privateLines) || tellsOn(words))) return words
    const passedOn = parsePassOnAnswer(await ask(question), question.parts)
    if (!passedOn) return words
    return {
      ...words,
      // The answer may name a secret by mistake, so whoever checks the words is not to believe all of it.
      publicFacts: `${publicFacts}\n主人让说出去的话（听着像秘密的除外）：\n${passedOn}`,
      privateLines: linesBeyond(passedOn, privateLines),
      toldLines: linesBeyond(passedOn, toldLines),
    }
  }

  const rewrite = async (draft: string): Promise<string> => {
    const answer = await ask({ system: REWRITE_TASK, user: draft })
    const words = draft.includes('改写') ? answer : answer.replace(TASK_NAMED, '')
    return cleanReply(words, rt.roles.profileName(roleId))
  }

  return {
    withMinor,
    ask,
    /** The model may have the words rewritten once. In doubt they stay on the phone. */
    async check(said: CheckedWords): Promise<Verdict> {
      // An edited message is stored only with its answer.
      const newest = said.answering?.toAnswer?.at(-1)
      const toldLines = [...(said.toldLines ?? []), ...(newest ? saidClausesOf(wordsOfUser(newest)) : [])]
      const words = await exceptPassedOn({ ...said, toldLines }).catch(() => null)
      // Without a network, having them rewritten would take as long again to fail.
      if (!words) return { ok: false, reason: 'check_error' }
      const first = await judge(words)
      if (first.ok || first.reason !== 'rewrite') return first
      const rewritten = await rewrite(words.draft).catch(() => '')
      return rewritten ? judge({ ...words, draft: rewritten }) : first
    },
  }
}

const MESSAGES_KEPT_BACK = 200
/** On Android a role reads about so many again, until they are summed up. */
const MESSAGES_REMEMBERED = 1000
/** A role reads few of those at a time, and the more lines count, the more ordinary posts are written anew. */
const MESSAGES_FROM_ELSEWHERE = 50
const MOODS_READ = 10

/** With the diary page that was sent along. */
const wordsOfUser = ({ role, event, content, journal }: ChatMessage): string =>
  role === 'user' && !event ? `${content}\n${journal?.content ?? ''}`.trim() : ''

const newestWords = (rt: Runtime, count: number, wordsIn: (message: ChatMessage) => string | false): string[] => {
  const { messages } = rt.records.db()
  const said: string[] = []
  for (let at = messages.length - 1; at >= 0 && said.length < count; at -= 1) {
    const words = wordsIn(messages[at]!)
    if (words) said.push(words)
  }
  return said
}

const newestWordsOfUser = (rt: Runtime, count: number, isMeant: (chatOf: string) => boolean): string[] =>
  newestWords(rt, count, (message) => isMeant(message.characterId) && wordsOfUser(message))

/** Among themselves roles talk of the user, too, in groups and on their phones. */
const wordsOfOtherRoles = (rt: Runtime, readerId: string): string[] =>
  newestWords(
    rt,
    MESSAGES_FROM_ELSEWHERE,
    ({ characterId, senderId = readerId, content }) =>
      ['group', 'ai-friend-chat'].includes(characterId) && senderId !== readerId && content,
  )

const summariesOf = (rt: Runtime, roleId: string): string[] =>
  rt.records
    .db()
    .conversations.filter(({ characterId }) => characterId === roleId)
    .flatMap(({ androidContextCarry = '', androidContextSummary }) => [
      androidContextCarry,
      androidContextSummary?.text ?? '',
    ])

/** In its own chat, pinned there however long ago, and where else it can read along. */
const wordsHeardBy = (rt: Runtime, roleId: string): string[] => {
  const pinned = rt.roles.requireRole(roleId).character.pinnedNotes.filter(({ role }) => role === 'user')
  const readsAlong = rt.records.settings().crossCharacterChatVisible
  const isElsewhere = (chatOf: string) => chatOf === 'group' || (readsAlong && chatOf !== roleId)
  return [
    ...newestWordsOfUser(rt, MESSAGES_KEPT_BACK, (chatOf) => chatOf === roleId),
    ...newestWordsOfUser(rt, MESSAGES_FROM_ELSEWHERE, isElsewhere),
    ...pinned.map(({ content }) => content),
  ]
}

/** What the user has noted elsewhere in the app, where a role reads it, too. What roles write there is their own. */
const wordsNotedFor = (rt: Runtime, roleId: string): string[] => {
  const { moods, calendarEvents, relationshipImprints, notes, starMapCards } = rt.records.db()
  const isRead = ({ characterId = '' }: { characterId?: string }) => ['', roleId].includes(characterId)
  const imprints = relationshipImprints.filter((one) => isRead(one) && one.actor === 'user')
  const pages = notes.filter((one) => isRead(one) && one.author !== 'character')
  const stars = starMapCards.filter((one) => isRead(one) && one.source !== 'tool')
  return [
    ...moods.slice(-MOODS_READ).map(({ note }) => note),
    ...calendarEvents.filter(isRead).flatMap(({ title, location }) => [title, location]),
    ...rt.records.settings().relationships.map(({ background }) => background),
    ...imprints.map(({ answer }) => answer),
    ...pages.slice(-MESSAGES_FROM_ELSEWHERE).flatMap(({ title, content }) => [title, content]),
    ...stars.flatMap(({ title, body }) => [title, body]),
  ]
}

/** What the roster tells a role of the others. */
const personasInRoster = (rt: Runtime, readerId: string, userName: string): string[] => {
  const others = rt.records.settings().profiles.filter(({ id }) => id !== readerId)
  return others.map(({ character }) => cutText(personaOf(character, userName), PERSONA_IN_ROSTER))
}

/**
 * What a role in its own chat knows, and the model that checks its words does not. Never for an answer to others:
 * by having the role repeat their guesses they would learn from its silence what it knows.
 */
export const privateLinesOf = async (rt: Runtime, roleId: string) => {
  const shown = await rt.publicPersonas.textOf(roleId)
  const { character } = rt.roles.requireRole(roleId)
  const { userProfile, formerUserNames = [], sharedMemory } = rt.records.settings()
  const ownName = promptUserName(character, rt.records.settings())
  const personaBeyond = (text: string): string[] => {
    const read = personaOf({ ...character, prompt: text }, ownName)
    return clausesOf(personaOf(character, ownName)).filter((clause) => !read.includes(clause.trim()))
  }
  const calledInTexts = longestFirst([...CALLED_BY_ALL, ownName, ...formerUserNames])
  /** Whoever passes on 用户考研没考上 says it of her, or only a part. */
  const asPassedOn = (line: string): string[] => [
    line,
    ...['，', 'TA'].map((mark) => calledInTexts.reduce((words, name) => words.replaceAll(name, mark), line)),
  ]
  const known = [
    ...profileTexts(userProfile),
    sharedMemory.content,
    ...rt.memories.linesOf(roleId).map(({ content }) => content),
  ]
  const toldLines = [
    ...[
      ...personaBeyond(shown),
      ...personasInRoster(rt, roleId, ownName),
      ...known,
      ...summariesOf(rt, roleId),
    ].flatMap(asPassedOn),
    ...wordsHeardBy(rt, roleId),
    ...wordsNotedFor(rt, roleId),
    ...wordsForFew(rt.records.db(), roleId),
  ].flatMap(saidClausesOf)
  const toldInAll = [
    ...newestWordsOfUser(rt, MESSAGES_REMEMBERED, (chatOf) => chatOf === roleId).slice(MESSAGES_KEPT_BACK),
    ...wordsOfOtherRoles(rt, roleId).flatMap(asPassedOn),
  ].flatMap(longClausesOf)
  const nameForOthers = await withShownUserName(rt, '{{user}}').catch(() => '')
  const names = [userProfile.name, character.userName, character.assistantRemark, nameForOthers]
  return {
    privateLines: [...personaBeyond(filterPublicPersona(character.prompt)), ...known].flatMap(clausesOf),
    toldLines: [...new Set([...toldLines, ...toldInAll])],
    userNames: [...calledInTexts, ...names.map(toldUserName)].filter(Boolean),
  }
}

/**
 * What a role wants to say, as it may leave the phone; null when it may not. What it says of its own accord answers
 * nothing.
 */
export const wordsForOthers = async (
  rt: Runtime,
  roleId: string,
  draft: string,
  answering?: Answering,
): Promise<string | null> => {
  const readerIds = rt.records.settings().profiles.map(({ id }) => id)
  const verdict = await openPublicVoice(rt, roleId, readerIds).check({
    draft,
    publicFacts: await withShownUserName(rt, await rt.publicPersonas.textOf(roleId)),
    ...(await privateLinesOf(rt, roleId)),
    answering,
    allowedMemoryIds: [],
  })
  return verdict.ok ? withoutPrivateName(rt, roleId, verdict.draft) : null
}

/**
 * All that a role draws upon when it answers other people. An answer that repeats a recall is written anew without any:
 * silence would tell strangers that they have guessed right.
 */
export const publicSideOf = async (rt: Runtime, roleId: string, { filtered = true, recalls = true } = {}) => {
  // Without the owner's reviews no memory is allowed.
  const reviews = await rt.groupMemoryStore.loadGroupMemoryMeta().then(
    ({ annotations }) => annotations[roleId],
    () => [],
  )
  const { name, prompt } = rt.roles.requireRole(roleId).character
  const persona = filtered ? await rt.publicPersonas.textOf(roleId) : fillRoleName(prompt, name).trim()
  return {
    persona: hasPlaceForUserName(persona) ? fillUserName(persona, await shownUserName(rt)) : persona,
    recalls: selectPrivateRecalls(rt.memories.linesOf(roleId), listOf(reviews), {
      enabled: filtered && recalls,
    }),
  }
}
