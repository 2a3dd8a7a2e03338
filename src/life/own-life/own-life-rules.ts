/*
 * Checks what a role wants to change and works the permitted part into new values. The profile
 * check yields a patch, and the activity check yields a new day. Both throw at the first thing
 * that is wrong and leave their input as it was, so a caller can run both before it stores
 * anything and can go back to the old day if saving fails.
 */
import { isRecord, listOf, recordOf, shortText } from '#src/runtime/basics/value-rules'
import type { TimelineEntry, WorldProfile, WorldTimeline } from '../types'

/** What a role may change of its own simulated life, and what it may not. */

const TEXT_FIELDS = ['identity', 'secondaryIdentity', 'homeLocation', 'workLocation'] as const
const TIME_FIELDS = ['sleepStart', 'sleepEnd', 'workStart', 'workEnd'] as const
export const PROFILE_FIELDS = [...TEXT_FIELDS, ...TIME_FIELDS]
export const MOST_ACTIVITIES = 8

const NOT_FREE = '只能调整今天尚未开始的自由安排，不能改写事实或共同约定'

/** Only the fields that were given, cleaned. */
export const checkLifeProfilePatch = (profile: unknown): Partial<WorldProfile> => {
  const given = recordOf(profile)
  const patch: Partial<WorldProfile> = {}
  for (const field of PROFILE_FIELDS) {
    const value = given[field]
    // A missing field stays as it is, whereas null is refused as not being text.
    if (value === undefined) continue
    if (typeof value !== 'string') throw new Error('生活设定需要文字')
    const isTime = TIME_FIELDS.some((time) => time === field)
    // Hours need two digits: "09:00" passes, "9:00" and "24:00" do not.
    if (isTime && !/^(?:[01]\d|2[0-3]):[0-5]\d$/.test(value)) throw new Error('作息时间请用 HH:mm')
    patch[field] = shortText(value, 80)
  }
  const { interests } = given
  if (interests !== undefined) {
    if (!Array.isArray(interests) || interests.some((interest) => typeof interest !== 'string')) {
      throw new Error('兴趣需要文字列表')
    }
    // Blank entries go before the cut, so they take none of the 12 places.
    patch.interests = interests
      .map((interest) => shortText(interest, 60))
      .filter(Boolean)
      .slice(0, 12)
  }
  return patch
}

/** It lies ahead, the role planned it alone, and nobody else counts on it. */
const isFree = ({ startAt, source, isUserPresent, sourceEventIds }: TimelineEntry, now: number): boolean =>
  startAt > now &&
  (source === 'identity_generated' || source === 'android_self_planned') &&
  !isUserPresent &&
  !sourceEventIds.length

/**
 * An entry that starts exactly now is no longer free, and a missing day has no free entries.
 */
export const freeEntries = (timeline: WorldTimeline | undefined, now: number): TimelineEntry[] =>
  timeline?.entries.filter((entry) => isFree(entry, now)) ?? []

/** The day with the role's own plans in it. */
export const applyLifeActivities = (
  timeline: WorldTimeline | undefined,
  activities: unknown,
  now: number,
): WorldTimeline => {
  if (!Array.isArray(activities) || activities.length > MOST_ACTIVITIES) throw new Error('一次最多调整8个自由安排')
  if (!timeline) throw new Error(NOT_FREE)
  // Only this copy is changed, entry by entry, so the given day stays whole when a later activity
  // is refused.
  const entries = [...timeline.entries]
  for (const activity of listOf(activities)) {
    const given = recordOf(activity)
    // The search runs on the copy, so an entry named twice is changed twice and the last change
    // wins.
    const at = entries.findIndex((entry) => entry.id === given.entryId && isFree(entry, now))
    if (!isRecord(activity) || at < 0) throw new Error(NOT_FREE)
    const title = shortText(given.title, 120)
    if (!title) throw new Error('安排需要标题')
    entries[at] = {
      ...entries[at]!,
      title,
      ...(typeof given.description === 'string' && { description: shortText(given.description, 400) }),
      ...(typeof given.location === 'string' && { location: shortText(given.location, 80) }),
      source: 'android_self_planned',
    }
  }
  // A call raises the version by one, however many activities it has. An empty list returns the
  // very same day.
  return activities.length ? { ...timeline, entries, version: timeline.version + 1, updatedAt: now } : timeline
}
