/*
 * Brings each role's daily chat sparks up to date and returns a new world state. The run first
 * settles for every role the day to resume from, then reads the chats once from the earliest such
 * day, then walks each role's days in order, lighting or missing them. The closures inside
 * runChatSparks share the activity map, the streak copies, the event log and the `changed` flag,
 * so a day must be handled after the one before it. Dates are "YYYY-MM-DD" texts compared as
 * strings, where the empty string sorts before any date.
 */
import type { ChatMessage } from '#src/agent/types'
import { daysBetween } from '#src/runtime/basics/date-rules'
import type { AgentDb } from '#src/runtime/types'
import { byLocalDate, countsAsCharacterReply, countsAsUserMessage } from '../chat-day-rules'
import { worldEvent } from '../days/texts/day-fact-rules'
import { createEventLog } from '../event-log-rules'
import type { RelationshipDailyActivity, RelationshipStreak, WorldSettings, WorldState } from '../types'
import { addDays, boundsOfDate, datesFrom, localDateInZone } from '../zone-rules'
import { activityId, type ChatSparkStatus, chatSparkStatus } from './spark-rules'

/**
 * Counts the entries of all roles together. A changed entry keeps its place in the map and a new
 * one goes to the end, so the cut drops those added first.
 */
const MOST_ACTIVITIES = 1460

export interface SparkRun {
  state: WorldState
  /** A day was evaluated, lit or missed. Further messages of a lit day are no reason to save: they are found again. */
  changed: boolean
  /**
   * One entry for each distinct role id, in the order given; empty while the sparks are switched
   * off.
   */
  statuses: (ChatSparkStatus & {
    characterId: string
    /** This run has found out that the streak is broken. */
    brokenEventAdded: boolean
  })[]
}

interface SparkInput {
  state: WorldState
  db: Pick<AgentDb, 'messages' | 'conversations'>
  characterIds: string[]
  worldSettings: WorldSettings
  now: number
}

/** What each role and the user wrote in chats of their own from then on. */
const ownChats = ({ db, characterIds }: SparkInput, since: number): Map<string, ChatMessage[]> => {
  const owners = new Map(db.conversations.map(({ id, characterId }) => [id, characterId]))
  const chats = new Map(characterIds.map((id) => [id, [] as ChatMessage[]]))
  for (const message of db.messages) {
    // A conversation that is not in the db has no owner and fails here too.
    if (message.createdAt < since || owners.get(message.conversationId) !== message.characterId) continue
    chats.get(message.characterId)?.push(message)
  }
  return chats
}

/** Answers count in a conversation in which the user has written before them, that day. */
const activityOf = (messages: ChatMessage[]) => {
  const userMessageIds: string[] = []
  const assistantReplyIds: string[] = []
  // Made anew for each day: a user message from yesterday evening does not open the conversation
  // for a reply this morning.
  const opened = new Set<string>()
  for (const message of messages) {
    if (countsAsUserMessage(message)) {
      userMessageIds.push(message.id)
      opened.add(message.conversationId)
    } else if (countsAsCharacterReply(message) && opened.has(message.conversationId)) {
      assistantReplyIds.push(message.id)
    }
  }
  return { userMessageIds, assistantReplyIds }
}

/** Evaluates the days that have passed since the last time, and looks whether today is lit. */
export const runChatSparks = (input: SparkInput): SparkRun => {
  const { state, worldSettings, now } = input
  const { timezone, startedAt, chatSparkStartedAt } = worldSettings
  // A role listed twice would otherwise have its days walked twice.
  const characterIds = [...new Set(input.characterIds.filter(Boolean))]
  if (!worldSettings.enabled || !worldSettings.chatSparkEnabled) return { state, changed: false, statuses: [] }

  const today = localDateInZone(now, timezone)
  // A start time of 0 counts as not set and falls through to the next one. One that lies in the
  // future is cut to now, so the start is never after today.
  const startDate = localDateInZone(Math.min(now, chatSparkStartedAt || startedAt || now), timezone)
  const dayBefore = addDays(startDate, -1)
  const tomorrow = addDays(today, 1)
  const log = createEventLog(state.events)
  const activities = new Map(state.relationshipDailyActivities.map((activity) => [activity.id, activity]))
  // A shallow copy is enough, since setStreak puts a new object in place of the old one and leaves
  // the given state untouched.
  const streaks = { ...state.relationshipStreaks }
  const broken = new Set<string>()
  let changed = false

  // Needs an existing streak for the role; the firstDates pass below creates it.
  const setStreak = (characterId: string, patch: Partial<RelationshipStreak>) => {
    streaks[characterId] = { ...streaks[characterId]!, ...patch, timezone, updatedAt: now }
    changed = true
  }

  /** Answers whether the day has just been lit. */
  const record = (characterId: string, localDate: string, isLit: boolean, told: ReturnType<typeof activityOf>) => {
    const id = activityId(characterId, localDate)
    const known = activities.get(id)
    // A known entry keeps its id, createdAt and litAt, while the message ids are replaced by those
    // found now.
    const next: RelationshipDailyActivity = {
      ...(known ?? { id, userId: 'local', characterId, localDate, litAt: 0, idempotencyKey: id, createdAt: now }),
      timezone,
      status: isLit ? 'lit' : 'missed',
      ...told,
      updatedAt: now,
    }
    const turnedLit = isLit && known?.status !== 'lit'
    if (turnedLit) next.litAt = now
    activities.set(id, next)
    if (known?.status !== next.status) changed = true
    return turnedLit
  }

  const light = (characterId: string, localDate: string, told: ReturnType<typeof activityOf>) => {
    const turnedLit = record(characterId, localDate, true, told)
    const { lastLitDate, currentStreak: before, longestStreak: longest } = streaks[characterId]!
    // Keeps a day that is looked at again from being counted twice. With a streak of 1 last lit on
    // 2026-01-05, lighting 01-06 gives 2, and lighting 01-08 instead gives 1.
    const isNew = lastLitDate < localDate
    if (isNew) {
      const currentStreak = lastLitDate === addDays(localDate, -1) ? before + 1 : 1
      setStreak(characterId, {
        currentStreak,
        longestStreak: Math.max(longest, currentStreak),
        lastLitDate: localDate,
      })
    }
    if (!isNew && !turnedLit) return
    // Read again because setStreak has replaced the object; `before` and `longest` still hold the
    // old numbers.
    const { currentStreak, longestStreak } = streaks[characterId]!
    const event = worldEvent({ characterId, localDate, timezone }, now, {
      type: 'STREAK_LIT',
      source: 'relationship_daily_activity',
      idempotencyKey: `streak-lit:${characterId}:${localDate}`,
      occurredAt: now,
      payload: { currentStreak, longestStreak, ...told },
    })
    log.add([event])
  }

  const miss = (characterId: string, localDate: string, told: ReturnType<typeof activityOf>) => {
    record(characterId, localDate, false, told)
    // lastLitDate stays as it is after a miss, so each further missed day logs an event of its own
    // with a growing distance: last lit on the 5th, the 6th gives 1 and the 7th gives 2. A role
    // that was never lit, or was reset, logs none.
    const { lastLitDate } = streaks[characterId]!
    if (lastLitDate) {
      const event = worldEvent({ characterId, localDate, timezone }, now, {
        type: 'STREAK_BROKEN',
        source: 'relationship_daily_activity',
        idempotencyKey: `streak-broken:${characterId}:${localDate}`,
        occurredAt: now,
        payload: { daysSinceLastLit: Math.max(1, daysBetween(lastLitDate, localDate)), lastLitDate },
      })
      if (log.add([event])) broken.add(characterId)
    }
    setStreak(characterId, { currentStreak: 0 })
  }

  // Must run before the walk: it creates missing streaks and resets those that can't be continued.
  // A new streak alone does not set `changed`.
  const firstDates = characterIds.map((characterId) => {
    streaks[characterId] ??= {
      currentStreak: 0,
      longestStreak: 0,
      lastLitDate: '',
      lastEvaluatedDate: dayBefore,
      timezone,
      updatedAt: 0,
    }
    const { lastLitDate, lastEvaluatedDate } = streaks[characterId]
    // Nobody looked at the days while the sparks were off, so nothing can be said of them.
    const wasOff = lastLitDate && lastLitDate < dayBefore && lastEvaluatedDate < dayBefore
    // No journey leads further than into tomorrow: what a wrong clock has counted is counted anew.
    const wasAhead = lastLitDate > tomorrow || lastEvaluatedDate > tomorrow
    // The reset leaves longestStreak alone. The days are then counted again from the start date,
    // where stored lit activities still count as lit.
    if (wasOff || wasAhead) {
      setStreak(characterId, { currentStreak: 0, lastLitDate: '', lastEvaluatedDate: dayBefore })
      return startDate
    }
    // An empty lastEvaluatedDate is smaller than dayBefore and leads to startDate, so it never
    // reaches addDays, which throws on it.
    return lastEvaluatedDate >= dayBefore ? addDays(lastEvaluatedDate, 1) : startDate
  })
  // A first date can be tomorrow, when today was already closed in another zone; today is in the
  // list so that its messages are read all the same.
  const since = [today, ...firstDates].sort()[0]!
  const chats = ownChats({ ...input, characterIds }, boundsOfDate(since, timezone).start)

  characterIds.forEach((characterId, at) => {
    const days = byLocalDate(chats.get(characterId)!, timezone)
    // After a journey to the west it may be a day that was closed before.
    for (const localDate of [...datesFrom(firstDates[at]!, addDays(today, -1)), today]) {
      const told = activityOf(days.get(localDate) ?? [])
      // Once lit, a day stays so, even when the chat is deleted.
      const wasLit = activities.get(activityId(characterId, localDate))?.status === 'lit'
      // Today is never missed, as it can still be lit. It stays open until a later run finds it in
      // the past.
      if (wasLit || (told.userMessageIds.length && told.assistantReplyIds.length)) light(characterId, localDate, told)
      else if (localDate < today) miss(characterId, localDate, told)
      // Today is left out so that the next run looks at it again.
      if (localDate < today) setStreak(characterId, { lastEvaluatedDate: localDate })
    }
  })

  const next: WorldState = {
    ...state,
    events: log.events(),
    relationshipDailyActivities: [...activities.values()].slice(-MOST_ACTIVITIES),
    relationshipStreaks: streaks,
  }
  return {
    state: next,
    changed,
    statuses: characterIds.map((characterId) => ({
      ...chatSparkStatus(next, characterId, worldSettings, now),
      characterId,
      brokenEventAdded: broken.has(characterId),
    })),
  }
}
