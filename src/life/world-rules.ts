/*
 * Turns stored or unknown values into complete world settings, profiles and world states. Each
 * normalizer reads its input through recordOf and then checks field by field, so one bad value
 * costs only its own field and not the rest. Settings fall back to newWorldSettings, and the lists
 * of the world state go through shapes and are mostly cut to their last entries.
 */
import { isDateText } from '#src/runtime/basics/date-rules'
import {
  clamp,
  listOf,
  nonNegative,
  numberOf,
  oneOf,
  recordOf,
  shortText,
  textOf,
} from '#src/runtime/basics/value-rules'
import { list, makeSound, type Shape } from '#src/runtime/shapes/shape-rules'
import {
  dailyActivityShape,
  timelineShape,
  worldDeliveryShape,
  worldEventShape,
  writtenDayShape,
} from '#src/runtime/shapes/world-shape-rules'
import type { RelationshipStreak, WorldProfile, WorldSettings, WorldState } from './types'
import { validTimeZone } from './zone-rules'

/**
 * Takes only two-digit 24-hour times: "07:30" passes, while "7:30" and "24:00" give the fallback.
 */
const clockText = (value: unknown, fallback: string): string =>
  typeof value === 'string' && /^(?:[01]\d|2[0-3]):[0-5]\d$/.test(value) ? value : fallback

/**
 * Builds a new object on each call, so a caller may change its own. The empty timezone is replaced
 * by normalizeWorldSettings, and a start time of 0 means not set to runChatSparks.
 */
export const newWorldSettings = (): WorldSettings => ({
  enabled: false,
  timezone: '',
  generationTime: '23:30',
  moodFrequency: 'low',
  startedAt: 0,
  templateVersion: 2,
  chatSparkEnabled: false,
  chatSparkStartedAt: 0,
  modelReflectionEnabled: false,
  userMentionLimit: 1,
})

/**
 * Switches are on only for a stored `true`, not for a text or a 1. A stored templateVersion of 1
 * is raised to the default 2 while a 3 stays, and a userMentionLimit of 9 becomes 5.
 */
export const normalizeWorldSettings = (value: unknown, phoneZone: string): WorldSettings => {
  const stored = recordOf(value)
  const defaults = newWorldSettings()
  return {
    enabled: stored.enabled === true,
    timezone: validTimeZone(textOf(stored.timezone), phoneZone),
    generationTime: clockText(stored.generationTime, defaults.generationTime),
    moodFrequency: oneOf(stored.moodFrequency, ['off', 'low', 'medium', 'high']) ?? defaults.moodFrequency,
    startedAt: nonNegative(stored.startedAt),
    templateVersion: Math.max(defaults.templateVersion, Math.round(numberOf(stored.templateVersion))),
    chatSparkEnabled: stored.chatSparkEnabled === true,
    chatSparkStartedAt: nonNegative(stored.chatSparkStartedAt),
    modelReflectionEnabled: stored.modelReflectionEnabled === true,
    userMentionLimit: clamp(Math.round(numberOf(stored.userMentionLimit, defaults.userMentionLimit)), 0, 5),
  }
}

/**
 * Accepts a typed text as well as a list. Empty pieces go before the cut, so "a，、b" gives two
 * interests and blanks take none of the twelve places.
 */
const interestsOf = (value: unknown): string[] =>
  (typeof value === 'string' ? value.split(/[，,、\r\n]/) : listOf(value).map(textOf))
    .map((interest) => interest.trim())
    .filter(Boolean)
    .slice(0, 12)

/**
 * A place that comes out empty gets a default name through `||`; the two identities may stay
 * empty.
 */
export const normalizeWorldProfile = (value: unknown): WorldProfile => {
  const stored = recordOf(value)
  return {
    identity: shortText(stored.identity, 80),
    secondaryIdentity: shortText(stored.secondaryIdentity, 80),
    sleepStart: clockText(stored.sleepStart, '23:30'),
    sleepEnd: clockText(stored.sleepEnd, '07:30'),
    workStart: clockText(stored.workStart, '09:30'),
    workEnd: clockText(stored.workEnd, '18:00'),
    homeLocation: shortText(stored.homeLocation, 80) || '家',
    workLocation: shortText(stored.workLocation, 80) || '工作地点',
    interests: interestsOf(stored.interests),
  }
}

/**
 * An unreadable date becomes the empty string, which runChatSparks takes as "never": it compares
 * smaller than any date, whereas a malformed text would make addDays throw.
 */
const normalizeStreak = (value: unknown): RelationshipStreak => {
  const stored = recordOf(value)
  return {
    currentStreak: Math.round(nonNegative(stored.currentStreak)),
    longestStreak: Math.round(nonNegative(stored.longestStreak)),
    lastLitDate: isDateText(stored.lastLitDate) ? stored.lastLitDate : '',
    lastEvaluatedDate: isDateText(stored.lastEvaluatedDate) ? stored.lastEvaluatedDate : '',
    timezone: shortText(stored.timezone, 80),
    updatedAt: nonNegative(stored.updatedAt),
  }
}

/**
 * Cuts from the end after makeSound has run, so the count applies to what that returns, and the
 * list is expected with its newest entries last.
 */
const newest = <T>(shape: Shape<T>, value: unknown, count: number): T[] => makeSound(list(shape), value).slice(-count)

export const normalizeWorldState = (value: unknown): WorldState => {
  const stored = recordOf(value)
  // Has no cut here, unlike the other lists. When it is empty, the spread below adds nothing and
  // the key stays missing, as WorldState wants it.
  const writtenDays = makeSound(list(writtenDayShape), stored.writtenDays)
  return {
    schemaVersion: 3,
    events: newest(worldEventShape, stored.events, 4000),
    timelines: newest(timelineShape, stored.timelines, 730),
    ...(writtenDays.length && { writtenDays }),
    notificationDeliveries: newest(worldDeliveryShape, stored.notificationDeliveries, 730),
    relationshipDailyActivities: newest(dailyActivityShape, stored.relationshipDailyActivities, 1460),
    relationshipStreaks: Object.fromEntries(
      Object.entries(recordOf(stored.relationshipStreaks)).map(([roleId, streak]) => [roleId, normalizeStreak(streak)]),
    ),
  }
}
