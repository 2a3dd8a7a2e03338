import type { ChatMessage } from '#src/agent/types'
import { messageOf } from '#src/runtime/basics/value-rules'
import type { AgentDb, RoleProfile } from '#src/runtime/types'
import { planCityLife } from '#src/town/places/life-placement-rules'
import type { CityState } from '#src/town/types'
import { byLocalDate, countsAsUserMessage } from '../chat-day-rules'
import { createEventLog } from '../event-log-rules'
import type { TimelineEntry, WorldEvent, WorldSettings, WorldState, WorldTimeline, WrittenDay } from '../types'
import { addDays, boundsOfDate } from '../zone-rules'
import { daysToUpdate, MOST_TIMELINES } from './due-day-rules'
import { type Patched, patchTimeline } from './patch-rules'
import { dayFactEvents, type RoleDay, userDayFacts, worldEvent } from './texts/day-fact-rules'
import { generateTimeline } from './timeline-rules'

export interface DayResult {
  operation: Patched['operation'] | 'generated'
  timeline: WorldTimeline
}

export interface RoleRun {
  state: WorldState
  db: Pick<AgentDb, 'messages' | 'calendarEvents'>
  role: RoleProfile
  allRoles: RoleProfile[]
  settings: WorldSettings
  now: number
  forceToday: boolean
  /** Where it is open, the role spends its free time there. */
  town?: CityState
}

export interface RoleOutcome {
  /** The given state itself when nothing has changed. */
  state: WorldState
  results: DayResult[]
  /** Why the role got no further. */
  failure?: Error
}

const byDate = (one: WorldTimeline, other: WorldTimeline): number => {
  const field = one.localDate === other.localDate ? 'characterId' : 'localDate'
  return one[field] < other[field] ? -1 : 1
}

const dayKey = ({ characterId, localDate }: Pick<RoleDay, 'characterId' | 'localDate'>) => `${characterId}:${localDate}`

const lifecycleEvent = (timeline: WorldTimeline, operation: DayResult['operation'], now: number): WorldEvent => {
  const { id, characterId, localDate, version, entries } = timeline
  const suffix = operation === 'generated' ? 'generated' : `patch:${version}`
  return {
    ...worldEvent(timeline, now, {
      type: operation === 'generated' ? 'DAILY_TIMELINE_GENERATED' : 'DAILY_TIMELINE_PATCHED',
      source: 'world_scheduler',
      idempotencyKey: `world-timeline:${dayKey(timeline)}:${suffix}`,
      occurredAt: now,
      payload: { timelineId: id, version, entryCount: entries.length },
    }),
    id: `world_lifecycle_${characterId}_${localDate}_${suffix}`.replace(/[^\w-]/g, '_'),
  }
}

/**
 * Days that have passed are final. Days that are still to come are not: a clock that ran ahead, or a journey to the
 * west, may have closed them. Answers the given state itself when nothing changes.
 */
export const closePassedDays = (state: WorldState, today: string, now: number): WorldState => {
  const isOver = ({ localDate }: WorldTimeline) => localDate < today
  const isRight = (timeline: WorldTimeline) => (timeline.status === 'final') === isOver(timeline)
  if (state.timelines.every(isRight)) return state
  const timelines = state.timelines.map((timeline): WorldTimeline => {
    if (isRight(timeline)) return timeline
    return isOver(timeline)
      ? { ...timeline, status: 'final', finalizedAt: now }
      : { ...timeline, status: 'generated', finalizedAt: 0 }
  })
  return { ...state, timelines }
}

const lastOfEachRole = (days: WrittenDay[]): WrittenDay[] => {
  const counts = new Map<string, number>()
  const isAmongLast = ({ characterId }: WrittenDay) => {
    const count = (counts.get(characterId) ?? 0) + 1
    counts.set(characterId, count)
    return count <= MOST_TIMELINES
  }
  return [...days].reverse().filter(isAmongLast).reverse()
}

/** The oldest days go. What their roles wrote about them stays. */
const withinLimit = (
  { writtenDays = [] }: WorldState,
  days: WorldTimeline[],
): Pick<WorldState, 'timelines' | 'writtenDays'> => {
  const timelines = days.slice(-MOST_TIMELINES)
  const written = days
    .slice(0, -MOST_TIMELINES)
    .flatMap(({ characterId, localDate, reflection }) =>
      reflection?.text ? [{ characterId, localDate, text: reflection.text }] : [],
    )
  return written.length ? { timelines, writtenDays: lastOfEachRole([...writtenDays, ...written]) } : { timelines }
}

/** The role or the town has given the hour something of its own, which habits must not write over. */
const isPlanned = ({ source, cityLifeVersion }: TimelineEntry): boolean =>
  source === 'android_self_planned' || source === 'ios_city_planned' || Boolean(cityLifeVersion)

/** What the user wrote to the role from that date on, by the day. */
const chatsSince = (date: string, { db, role, settings: { timezone } }: RoleRun): Map<string, ChatMessage[]> => {
  const { start } = boundsOfDate(date, timezone)
  const written = db.messages.filter(
    (message) => message.createdAt >= start && message.characterId === role.id && countsAsUserMessage(message),
  )
  return byLocalDate(written, timezone)
}

/** Makes the role's days that are due, and looks for what is new in today's. */
export const updateRoleDays = (run: RoleRun): RoleOutcome => {
  const { state, db, role, settings, now, forceToday, town } = run
  const { timezone, userMentionLimit } = settings
  // A role has no days from before it was there. What was stamped by a clock that ran ahead counts as now.
  const startedAt = settings.startedAt && Math.min(now, Math.max(settings.startedAt, role.createdAt))
  const dates = daysToUpdate({
    timelines: state.timelines,
    characterId: role.id,
    settings: { ...settings, startedAt },
    now,
    forceToday,
  })
  if (!dates.length) return { state, results: [] }

  const log = createEventLog(state.events)
  const made = new Map<string, WorldTimeline>()
  const results: DayResult[] = []

  const updateWorldDay = (day: RoleDay, chats: Map<string, ChatMessage[]>): void => {
    const { localDate } = day
    const facts = userDayFacts(day, { messages: chats.get(localDate) ?? [], calendarEvents: db.calendarEvents })
    const before = state.timelines.find((one) => one.localDate === localDate && one.characterId === role.id)
    const fresh = generateTimeline({
      ...day,
      characterName: role.character.name,
      worldProfile: role.character.worldProfile,
      worldSettings: settings,
      facts,
      planned: before?.timezone === timezone ? before.entries.filter(isPlanned) : [],
      talkedYesterday: chats.has(addDays(localDate, -1)),
      now,
    })
    const { timeline: updated, operation }: DayResult = before
      ? patchTimeline(before, fresh, now, userMentionLimit)
      : { timeline: fresh, operation: 'generated' }
    const timeline = town ? planCityLife(updated, role, town, run.allRoles, now) : updated
    log.add(dayFactEvents(day, facts, now))
    if (operation !== 'unchanged') log.add([lifecycleEvent(timeline, operation, now)])
    if (timeline !== before) made.set(localDate, timeline)
    results.push({ operation, timeline })
  }

  let failure: Error | undefined
  try {
    const chats = chatsSince(addDays(dates[0]!, -1), run)
    for (const localDate of dates) updateWorldDay({ characterId: role.id, localDate, timezone }, chats)
  } catch (error) {
    failure = error instanceof Error ? error : new Error(messageOf(error))
  }
  const events = log.events()
  if (!made.size && events === state.events) return { state, results, failure }
  const others = state.timelines.filter((one) => one.characterId !== role.id || !made.has(one.localDate))
  const days = made.size ? withinLimit(state, [...others, ...made.values()].sort(byDate)) : undefined
  return { state: { ...state, events, ...days }, results, failure }
}
