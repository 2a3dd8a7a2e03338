import type { TimelineEntry, WorldTimeline } from '../types'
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

/** Where the new entries fall, and one stored neighbour on either side. */
const windowAround = (added: TimelineEntry[], stored: TimelineEntry[]): Span => {
  const span = spanOf(added)
  const met = stored.flatMap((entry, at) => (overlap(entry, span) ? [at] : []))
  if (!met.length) return span
  return spanOf([span, ...stored.slice(Math.max(0, met[0]! - 1), met.at(-1)! + 2)])
}

/** Brings what has happened since into a stored day, and leaves the rest of it as it was. */
export const patchTimeline = (
  stored: WorldTimeline,
  fresh: WorldTimeline,
  now: number,
  userMentionLimit: number,
): Patched => {
  const known = new Set(stored.entries.flatMap(({ sourceEventIds }) => sourceEventIds))
  const added = fresh.entries.filter(({ sourceEventIds }) => sourceEventIds.some((id) => !known.has(id)))
  if (!added.length || stored.status === 'final') return { timeline: stored, operation: 'unchanged' }

  const window = windowAround(added, stored.entries)
  const entries = [
    ...stored.entries.filter((entry) => !overlap(entry, window)),
    ...fresh.entries
      .filter((entry) => overlap(entry, window))
      .map((entry) => (entry.source === 'identity_generated' ? { ...entry, source: 'patched' as const } : entry)),
  ]
    .sort((one, other) => one.startAt - other.startAt)
    .map((entry, sortOrder) => ({ ...entry, sortOrder }))
  const timeline: WorldTimeline = {
    ...stored,
    status: fresh.status,
    sourceEventCursor: fresh.sourceEventCursor,
    version: stored.version + 1,
    updatedAt: now,
    entries,
  }
  const { ok } = validateTimeline(timeline, {
    date: fresh.localDate,
    timezone: fresh.timezone,
    hardSourceIds: fresh.entries.flatMap(({ sourceEventIds }) => sourceEventIds),
    userMentionLimit,
  })
  return ok ? { timeline, operation: 'patched' } : { timeline: fresh, operation: 'regenerated_fallback' }
}
