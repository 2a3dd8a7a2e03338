import { weekdayStamp, writtenOn } from '#src/agent/history/message-text-rules'
import { shortLine } from '#src/agent/prompt/prompt-row-rules'
import { WHOSE_WORDS } from '#src/agent/prompt/user-context-rules'
import type { ChatMessage, Conversation } from '#src/agent/types'
import { decorateAnniversary } from '#src/journal/anniversary-rules'
import { eventLine, eventsKnown } from '#src/journal/calendar/appointment-rules'
import type { ProactiveProfile } from '#src/platform/plugins/notices/vemo-proactive'
import { desireMissingPrompt, desirePaceFactor } from '#src/relations/desire/desire-text-rules'
import { MINOR_RULE } from '#src/relations/minors/minor-rules'
import { DAY_MS, localToday } from '#src/runtime/basics/date-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { addressRule, personaOf, profileTexts, promptUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { RoleProfile } from '#src/runtime/types'
import { existsFor } from '#src/social/moments/moment-rules'
import { lastWords } from '../briefing-rules'
import { mayReachUser } from '../unprompted/proactive-rules'
import { bracketTimeStamp, proactiveInterval } from './scheduler-rules'

const HISTORY_LENGTH = 20
/** A whole line, and who wrote it. */
const MEMORY_LENGTH = 507

const historyLine = ({ role, content, createdAt }: ChatMessage) => ({
  role,
  content: `${role === 'user' && createdAt ? `${bracketTimeStamp(createdAt)} ` : ''}${cutText(content, 1600)}`,
})

const nameOf = ({ character }: RoleProfile): string => character.name.trim() || 'TA'

const section = (title: string, text: string): string => text && `\n${title}\n${text}`

const DAYS_AHEAD = 7

/** Nobody knows when the scheduler asks the model, nor whether it tells the day then. */
const daysAheadText = (rt: Runtime, roleId: string): string => {
  const today = localToday(rt.phone.clock.now())
  const ahead = rt.records.db().anniversaries.filter((one) => {
    const { daysUntil } = decorateAnniversary(one, today)
    return one.characterId === roleId && daysUntil >= 0 && daysUntil <= DAYS_AHEAD
  })
  return section(
    `【你们的纪念日】${WHOSE_WORDS}写到这里是 ${today}。到了那天，主动提起一次；没到就不用提。拿不准今天几号，就说日期，别说“今天”。`,
    ahead.map(({ date, title }) => `- ${date} ${title}`).join('\n'),
  )
}

const agreedText = (rt: Runtime, roleId: string): string => {
  const now = rt.phone.clock.now()
  const known = eventsKnown(rt.records.db().calendarEvents, roleId, now).filter(
    ({ startAt }) => startAt < now + DAYS_AHEAD * DAY_MS,
  )
  return section(
    '【你们约好的事】有的是 TA 自己的。说话别像不知道；拿不准过没过，就别说“今天”“明天”。',
    known.map((event) => eventLine(event, now)).join('\n'),
  )
}

/** It may have written below them, and would ask what stands there. */
const postedText = (rt: Runtime, role: RoleProfile): string => {
  const since = rt.phone.clock.now() - 2 * DAY_MS
  const posts = rt.moments
    .shownMoments()
    .filter((post) => post.authorId === 'user' && post.content && post.createdAt > since && existsFor(post, role))
  return section(
    '【TA 最近发的朋友圈】你看过了：别再问上面说过的事。',
    posts.map(({ content, createdAt }) => `- ${shortLine(content, 100)}${writtenOn(createdAt)}`).join('\n'),
  )
}

/** The role's own lines bear no time: without an answer for weeks, it would go on as if it were one morning. */
const lastSpokenText = (history: ChatMessage[]): string => {
  const lastOf = (speaker: ChatMessage['role']) =>
    weekdayStamp([...history].reverse().find(({ role }) => role === speaker)?.createdAt).slice(1, -1)
  const [own, theirs] = [lastOf('assistant'), lastOf('user')]
  const before = theirs && `TA 最后一句是 ${theirs} 说的，`
  return (
    own && `\n【你们上次说话】${before}你最后一句是 ${own} 说的。现在更晚，也许已经是另一天：别像刚说完那样接着说。`
  )
}

const systemText = (rt: Runtime, role: RoleProfile, history: ChatMessage[], conversation?: Conversation): string => {
  const { character } = role
  const { userProfile, sharedMemory, serverPush, desireExplicitness } = rt.records.settings()
  const { androidContextCarry: carry, androidContextSummary: summary } = conversation ?? {}
  const user = promptUserName(character, { userProfile })
  const showsDesire = serverPush.showPreview && rt.desires.desireAllowed(role.id) && !rt.nursery.isSpokenOf(history)
  const longing = showsDesire
    ? desireMissingPrompt(character.desireState, rt.phone.clock.now(), desireExplicitness)
    : ''
  const memories = rt.memories.lastLinesOf(role.id, 12, { namesChild: !longing })
  return [
    `你是${nameOf(role)}。${personaOf(character, user)}`,
    `\n${addressRule(user) || `对方的称呼是${user}。`}`,
    section('【对方本人的设定】', profileTexts(userProfile).join('；')),
    section('【你的记忆】', memories.map((line) => cutText(line, MEMORY_LENGTH)).join('\n')),
    section('【此前对话摘要】', cutText([carry, summary?.text].filter(Boolean).join('\n'), 6000)),
    section(`【共同记忆】${WHOSE_WORDS}`, sharedMemory.enabled ? cutText(sharedMemory.content, 6000) : ''),
    daysAheadText(rt, role.id),
    agreedText(rt, role.id),
    postedText(rt, role),
    lastSpokenText(history),
    longing,
    // The scheduler asks the model by itself, past the place where the app's own calls get this rule.
    rt.roles.isWithMinor(role.id) ? `\n${MINOR_RULE}` : '',
  ].join('')
}

/** All that the phone's scheduler needs to let each role write while the app is closed. */
export const buildProactiveProfiles = (rt: Runtime): ProactiveProfile[] => {
  const { profiles, proactive, possessSleep } = rt.records.settings()
  const newest = new Map(profiles.map(({ id }) => [id, rt.conversations.latestConversation(id)]))
  const talkedTo = profiles.filter(({ id }) => newest.get(id)).map(({ id }) => id)
  const histories = lastWords(rt.records.db().messages, HISTORY_LENGTH, talkedTo, ({ characterId, conversationId }) =>
    newest.get(characterId)?.id === conversationId ? characterId : undefined,
  )

  return profiles.map((role) => {
    const { id, character } = role
    const conversation = newest.get(id)
    const history = histories.get(id) ?? []
    const provider = {
      type: role.provider.type.trim(),
      baseUrl: role.provider.baseUrl.trim(),
      model: role.provider.model.trim(),
      apiKey: role.provider.apiKey.trim(),
    }
    const proactiveAllowed = character.proactiveEnabled !== false
    const configured = Boolean(provider.apiKey && provider.model) && /^https?:\/\//i.test(provider.baseUrl)
    const pace = rt.desires.desireAllowed(id) ? desirePaceFactor(character.desireState, rt.phone.clock.now()) : 1
    const context = {
      id,
      name: nameOf(role),
      conversationId: conversation?.id ?? '',
      proactiveAllowed,
      configured,
      enabled: proactiveAllowed && configured && mayReachUser(role),
      ...proactiveInterval(proactive, pace),
      lastMessageAt: Math.max(0, ...history.map(({ createdAt }) => createdAt || 0)),
      sleep: possessSleep,
      provider,
      system: systemText(rt, role, history, conversation),
      history: history.map(historyLine),
    }
    return { ...context, contextKey: JSON.stringify(context), legacyNextAt: character.nextProactiveAt || 0 }
  })
}
