import type { ChatMessage } from '../../agent/types'
import { messageOf } from '../../runtime/basics/value-rules'
import type { AgentDb, RoleProfile } from '../../runtime/types'
import { planCityLife } from '../../town/life-placement-rules'
import type { CityState } from '../../town/types'
import { byLocalDate, countsAsUserMessage } from '../chat-day-rules'
import { createEventLog } from '../event-log-rules'
import type { WorldEvent, WorldSettings, WorldState, WorldTimeline } from '../types'
import { boundsOfDate, localDateInZone } from '../zone-rules'
import { dayFactEvents, type RoleDay, userDayFacts, worldEvent } from './day-fact-rules'
import { daysToUpdate, MOST_TIMELINES } from './due-day-rules'
import { type Patched, patchTimeline } from './patch-rules'
import { generateTimeline } from './timeline-rules'

export interface DayResult {
  operation: Patched['operation'] | 'generated'
  timeline: WorldTimeline
}

export interface RunInput {
  state: WorldState
  db: Pick<AgentDb, 'messages' | 'calendarEvents'>
  /** Whose days are looked at. */
  roles: RoleProfile[]
  allRoles: RoleProfile[]
  settings: WorldSettings
  now: number
  forceToday: boolean
  androidSchedule: boolean
  /** Where it is open, the role spends its free time there. */
  town?: CityState
}

export interface RunOutcome {
  state: WorldState
  changed: boolean
  results: DayResult[]
  /** Why a role got no further, by its id. */
  failures: Map<string, Error>
}

/** What the user wrote to each role from then on. */
const userMessagesByRole = (messages: readonly ChatMessage[], roleIds: string[], since: number) => {
  const found = new Map(roleIds.map((id) => [id, [] as ChatMessage[]]))
  for (const message of messages) {
    if (message.createdAt >= since && countsAsUserMessage(message)) found.get(message.characterId)?.push(message)
  }
  return found
}

const byDate = (one: WorldTimeline, other: WorldTimeline) => {
  const [a, b] = [one, other].map(({ localDate, characterId }) => `${localDate} ${characterId}`) as [string, string]
  return a < b ? -1 : Number(a > b)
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

/** Closes the days that have passed, and makes or renews those that are due. Changes nothing that it is given. */
export const runDays = (input: RunInput): RunOutcome => {
  const { state, db, roles, settings, now, forceToday, town } = input
  const { timezone } = settings
  const today = localDateInZone(now, timezone)
  const timelines = state.timelines.map(
    (timeline): WorldTimeline =>
      timeline.status !== 'final' && timeline.localDate < today
        ? { ...timeline, status: 'final', finalizedAt: now }
        : timeline,
  )
  let changed = timelines.some((timeline, at) => timeline !== state.timelines[at])

  const due = roles.map((role) => {
    // A role has no days from before it was there.
    const startedAt = settings.startedAt && Math.max(settings.startedAt, role.createdAt)
    const question = { timelines, characterId: role.id, settings: { ...settings, startedAt }, now, forceToday }
    return { role, dates: daysToUpdate(question) }
  })
  const firstDate = due.flatMap(({ dates }) => dates.slice(0, 1)).sort()[0]
  if (!firstDate) return { state: { ...state, timelines }, changed, results: [], failures: new Map() }

  const written = userMessagesByRole(
    db.messages,
    roles.map(({ id }) => id),
    boundsOfDate(firstDate, timezone).start,
  )
  const log = createEventLog(state.events)
  const stored = new Map(timelines.map((timeline) => [dayKey(timeline), timeline]))
  const results: DayResult[] = []
  const failures: RunOutcome['failures'] = new Map()

  const updateWorldDay = (role: RoleProfile, day: RoleDay, messages: ChatMessage[]): void => {
    const facts = userDayFacts(day, { messages, calendarEvents: db.calendarEvents })
    const fresh = generateTimeline({
      ...day,
      characterName: role.character.name,
      worldProfile: role.character.worldProfile,
      worldSettings: settings,
      facts,
      now,
      androidSchedule: input.androidSchedule,
    })
    const before = stored.get(dayKey(day))
    const { timeline: updated, operation }: DayResult = before
      ? patchTimeline(before, fresh, now, settings.userMentionLimit)
      : { timeline: fresh, operation: 'generated' }
    const timeline = town ? planCityLife(updated, role, town, input.allRoles, now) : updated
    const told = log.add(dayFactEvents(day, facts, now))
    if (operation !== 'unchanged') log.add([lifecycleEvent(timeline, operation, now)])
    if (timeline !== before || told) changed = true
    stored.set(dayKey(day), timeline)
    results.push({ operation, timeline })
  }

  for (const { role, dates } of due) {
    const chats = byLocalDate(written.get(role.id)!, timezone)
    try {
      for (const localDate of dates) {
        updateWorldDay(role, { characterId: role.id, localDate, timezone }, chats.get(localDate) ?? [])
      }
    } catch (error) {
      failures.set(role.id, error instanceof Error ? error : new Error(messageOf(error)))
    }
  }
  return {
    state: { ...state, events: log.events(), timelines: [...stored.values()].sort(byDate).slice(-MOST_TIMELINES) },
    changed,
    results,
    failures,
  }
}
