import type { ChatMessage } from '#src/agent/types'
import { MINUTE_MS } from '#src/runtime/basics/date-rules'
import { shortText } from '#src/runtime/basics/value-rules'
import type { CalendarEvent } from '#src/runtime/types'
import { seededId } from '../../seed-rules'
import type { WorldEvent } from '../../types'
import { boundsOfDate } from '../../zone-rules'

/** Messages of the user without a long pause between them. */
export interface UserChatSegment {
  id: string
  conversationId: string
  startAt: number
  endAt: number
  messageIds: string[]
}

/** A date that the user and the role have in the calendar. */
export interface CalendarAnchor {
  id: string
  startAt: number
  endAt: number
  title: string
  description: string
  location: string
}

/** What really happened between the user and one role on one day. Found anew at every run, never stored. */
export interface DayFacts {
  date: string
  userSegments: UserChatSegment[]
  calendarAnchors: CalendarAnchor[]
}

export interface RoleDay {
  characterId: string
  localDate: string
  timezone: string
}

const LONGEST_PAUSE_MS = 30 * MINUTE_MS

const chatSegments = ({ characterId, localDate }: RoleDay, messages: ChatMessage[]): UserChatSegment[] => {
  const segments: UserChatSegment[] = []
  let last = Number.NEGATIVE_INFINITY
  for (const { id, conversationId, createdAt } of messages) {
    if (createdAt - last > LONGEST_PAUSE_MS) {
      segments.push({
        id: seededId('interaction', `${characterId}:${localDate}:${conversationId}:${id}`),
        conversationId,
        startAt: createdAt,
        endAt: createdAt,
        messageIds: [],
      })
    }
    const segment = segments.at(-1)!
    segment.endAt = createdAt + MINUTE_MS
    segment.messageIds.push(id)
    last = createdAt
  }
  return segments
}

/**
 * `messages` are the user's to that role on that day, in the order of time. A birthday or a trip that stands in the
 * calendar for whole days takes no hours from the role.
 */
export const userDayFacts = (
  day: RoleDay,
  { messages, calendarEvents }: { messages: ChatMessage[]; calendarEvents: CalendarEvent[] },
): DayFacts => {
  const { start, end } = boundsOfDate(day.localDate, day.timezone)
  const isOnDate = (at: number) => at >= start && at < end
  return {
    date: day.localDate,
    userSegments: chatSegments(day, messages),
    calendarAnchors: calendarEvents
      .filter(
        ({ characterId, startAt, endAt, allDay }) =>
          !allDay && characterId === day.characterId && (isOnDate(startAt) || isOnDate(Math.max(startAt, endAt - 1))),
      )
      .map(({ id, startAt, endAt, title, description, location }) => ({
        id: `calendar:${id}`,
        startAt,
        endAt: Math.max(endAt, startAt + MINUTE_MS),
        title: shortText(title, 120) || '共同约定',
        description: shortText(description, 500),
        location: shortText(location, 120),
      })),
  }
}

type Told = Pick<WorldEvent, 'type' | 'source' | 'idempotencyKey' | 'occurredAt' | 'payload'>

export const worldEvent = (day: RoleDay, now: number, told: Told): WorldEvent => ({
  id: seededId('world_event', told.idempotencyKey),
  userId: 'local',
  characterId: day.characterId,
  localDate: day.localDate,
  timezone: day.timezone,
  ...told,
  createdAt: now,
})

/** What the world's log keeps of the facts. */
export const dayFactEvents = (day: RoleDay, { userSegments, calendarAnchors }: DayFacts, now: number): WorldEvent[] => [
  ...userSegments.flatMap(({ id, conversationId, messageIds, startAt, endAt }) =>
    (['started', 'ended'] as const).map((edge) =>
      worldEvent(day, now, {
        type: edge === 'started' ? 'USER_CONVERSATION_STARTED' : 'USER_CONVERSATION_ENDED',
        source: 'derived_local_chat',
        idempotencyKey: `conversation:${day.characterId}:${day.localDate}:${id}:${edge}`,
        occurredAt: edge === 'started' ? startAt : endAt,
        payload: { conversationId, messageIds },
      }),
    ),
  ),
  ...calendarAnchors.map(({ id, title, startAt, endAt }) =>
    worldEvent(day, now, {
      type: 'USER_APPOINTMENT_CREATED',
      source: 'existing_calendar',
      idempotencyKey: `appointment:${day.characterId}:${id}`,
      occurredAt: startAt,
      payload: { calendarEventId: id, title, startAt, endAt },
    }),
  ),
]
