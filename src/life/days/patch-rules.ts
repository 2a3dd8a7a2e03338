import type { TimelineEntry, WorldTimeline } from '../types'
import { MISSING_YOU } from './texts/day-text-rules'
import { mentionLimit } from './texts/mood-rules'
import { validateTimeline } from './timeline-rules'

export interface Patched {
  timeline: WorldTimeline
  operation: 'unchanged' | 'patched' | 'regenerated_fallback'
}

type Span = Pick<TimelineEntry, 'startAt' | 'endAt'>

const overlap = (one: Span, other: Span) => one.startAt < other.endAt && one.endAt > other.startAt

const spanOf = (entries: Span[]): Span => ({
  startAt: Math.min(...entries.map(({ startAt }) => startAt)),
  endAt: Math.max(...entries.map(({ endAt }) => endAt)),
})

/** Where the new entries fall, and one stored neighbour on either side. No entry of either day crosses its edge. */
const windowAround = (added: TimelineEntry[], stored: TimelineEntry[], fresh: TimelineEntry[]): Span => {
  let span = spanOf(added)
  const met = stored.flatMap((entry, at) => (overlap(entry, span) ? [at] : []))
  if (met.length) span = spanOf([span, ...stored.slice(Math.max(0, met[0]! - 1), met.at(-1)! + 2)])
  for (;;) {
    const wider = spanOf([span, ...[...stored, ...fresh].filter((entry) => overlap(entry, span))])
    if (wider.startAt === span.startAt && wider.endAt === span.endAt) return span
    span = wider
  }
}

/**
 * Brings what has happened since into a stored day, and leaves the rest of it as it was. A day that began in another
 * time zone is laid out anew: the role would sleep through the afternoon.
 */
export const patchTimeline = (
  stored: WorldTimeline,
  fresh: WorldTimeline,
  now: number,
  userMentionLimit: number,
): Patched => {
  const known = new Set(stored.entries.flatMap(({ sourceEventIds }) => sourceEventIds))
  const added = fresh.entries.filter(({ sourceEventIds }) => sourceEventIds.some((id) => !known.has(id)))
  const isOfOtherZone = stored.timezone !== fresh.timezone
  if (stored.status === 'final' || !(added.length || isOfOtherZone)) return { timeline: stored, operation: 'unchanged' }

  const change = { version: stored.version + 1, updatedAt: now }
  const anew: Patched = { timeline: { ...stored, ...fresh, ...change }, operation: 'regenerated_fallback' }
  if (isOfOtherZone) return anew

  const window = windowAround(added, stored.entries, fresh.entries)
  const kept = stored.entries.filter((entry) => !overlap(entry, window))
  const isTemplate = ({ source, cityLifeVersion }: TimelineEntry) => source === 'identity_generated' && !cityLifeVersion
  const isThought = ({ moodType }: TimelineEntry) => moodType === MISSING_YOU
  let thoughts = kept.filter(isThought).length
  const renewed = fresh.entries
    .filter((entry) => overlap(entry, window))
    .map((entry) => (isTemplate(entry) ? { ...entry, source: 'patched' as const } : entry))
    .map((entry) => {
      // The rest of the day may have had them all.
      const isOneTooMany = isThought(entry) && ++thoughts > mentionLimit(userMentionLimit)
      return isOneTooMany ? { ...entry, moodType: '', moodText: '' } : entry
    })
  const entries = [...kept, ...renewed]
    .sort((one, other) => one.startAt - other.startAt)
    .map((entry, sortOrder) => ({ ...entry, sortOrder }))
  const timeline: WorldTimeline = {
    ...stored,
    status: fresh.status,
    sourceEventCursor: fresh.sourceEventCursor,
    ...change,
    entries,
  }
  const { ok } = validateTimeline(timeline, {
    date: fresh.localDate,
    timezone: fresh.timezone,
    hardSourceIds: fresh.entries.flatMap(({ sourceEventIds }) => sourceEventIds),
    userMentionLimit,
  })
  return ok ? { timeline, operation: 'patched' } : anew
}
