/*
 * Holds the checks for world events, day timelines, written days, deliveries and daily activity.
 * Each exported shape reads one record by itself, so a caller with a list of them has to wrap it
 * in `list` or `rows`.
 */
import type {
  RelationshipDailyActivity,
  TimelineEntry,
  WorldDelivery,
  WorldEvent,
  WorldReflection,
  WorldTimeline,
  WrittenDay,
} from '#src/life/types'
import { flag, kind, list, number, optional, record, text, texts, time, usually, words } from './shape-rules'

/**
 * Shared fields, to be spread into a `record`. A missing `userId` becomes 'local'.
 */
const ofRoleAndDay = { id: text, userId: kind('local'), characterId: text, localDate: text, timezone: text }

/**
 * The payload may hold any fields; only one that is no record is replaced, by an empty record.
 */
export const worldEventShape = record<WorldEvent>({
  ...ofRoleAndDay,
  occurredAt: time,
  type: text,
  source: text,
  idempotencyKey: text,
  payload: record<WorldEvent['payload']>({}),
  createdAt: time,
})

/**
 * A single name in `participants` becomes a list of one.
 */
const entry = record<TimelineEntry>({
  id: text,
  startAt: time,
  endAt: time,
  activityType: kind('personal'),
  title: words,
  description: words,
  location: words,
  participants: texts,
  moodType: text,
  moodText: words,
  source: kind('identity_generated'),
  sourceEventIds: texts,
  isUserPresent: flag,
  sortOrder: number,
  cityLifeVersion: optional(number),
})

/**
 * A missing `version` becomes 1, but a missing `templateVersion` becomes 0. An empty `reflection`
 * is filled up with the status 'idle', while one that is no record is left out.
 */
export const timelineShape = record<WorldTimeline>({
  ...ofRoleAndDay,
  characterName: text,
  generationTimeLocal: text,
  status: kind('generated'),
  version: usually(1, number),
  templateVersion: number,
  seed: text,
  generatedAt: time,
  finalizedAt: time,
  sourceEventCursor: text,
  entries: list(entry),
  updatedAt: optional(time),
  reflection: optional(
    record<WorldReflection>({
      status: kind('idle'),
      text: words,
      timelineVersion: number,
      generatedAt: time,
      error: text,
    }),
  ),
})

export const writtenDayShape = record<WrittenDay>({ characterId: text, localDate: text, text: words })

export const worldDeliveryShape = record<WorldDelivery>({ key: text, at: time, timelineIds: optional(texts) })

/**
 * A record without a status is taken as 'missed'; an unknown status stays.
 */
export const dailyActivityShape = record<RelationshipDailyActivity>({
  ...ofRoleAndDay,
  status: kind('missed'),
  userMessageIds: texts,
  assistantReplyIds: texts,
  litAt: time,
  idempotencyKey: text,
  createdAt: time,
  updatedAt: time,
})
