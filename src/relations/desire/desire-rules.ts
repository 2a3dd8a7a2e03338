import type { DesireTag } from '#src/agent/types'
import { HOUR_MS } from '#src/runtime/basics/date-rules'
import { oneLine } from '#src/runtime/basics/text-rules'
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
import type { Settings } from '#src/runtime/types'
import type { DesireEvent, DesireState } from '../types'

/** The desire meter: 0 to 100, rising while the user is away, moved by every reply. For adults who asked for it. */

const desireTimings = {
  growthAfter: HOUR_MS,
  perHour: 9,
  perHourRefractory: 1.5,
  /** Refractory time is counted from where the growth would begin. */
  afterRelease: HOUR_MS + 2 * HOUR_MS,
  afterSelf: HOUR_MS + 1.5 * HOUR_MS,
  releaseLevel: 10,
  selfLevel: 18,
  edgeRise: 4,
  maxed: 95,
  keptEvents: 200,
}

const wantForLevel = (level: number): DesireState['want'] => {
  if (level >= 80) return 'intimacy'
  if (level >= 60) return 'touch'
  if (level >= 40) return 'attention'
  return level >= 20 ? 'closeness' : ''
}

const level = (value: unknown): number => clamp(Math.round(numberOf(value)), 0, 100)
const count = (value: unknown): number => Math.round(nonNegative(value))

const normalizeEvent = (value: unknown): DesireEvent[] => {
  const { at, type, delta, before, after, note } = recordOf(value)
  const kind = oneOf(type, ['release', 'edge', 'self', 'change'])
  if (!kind || count(at) === 0) return []
  return [
    {
      at: count(at),
      type: kind,
      delta: clamp(Math.round(numberOf(delta)), -100, 100),
      before: level(before),
      after: level(after),
      note: shortText(oneLine(textOf(note)), 80),
    },
  ]
}

const normalizeDesireState = (value: unknown): DesireState => {
  const stored = recordOf(value)
  return {
    level: level(stored.level),
    want: oneOf(stored.want, ['closeness', 'attention', 'touch', 'intimacy']) ?? '',
    updatedAt: count(stored.updatedAt),
    lastInteractionAt: count(stored.lastInteractionAt),
    refractoryUntil: count(stored.refractoryUntil),
    lastReleaseAt: count(stored.lastReleaseAt),
    lastSelfAt: count(stored.lastSelfAt),
    maxedSince: count(stored.maxedSince),
    edgeCount: count(stored.edgeCount),
    selfPendingMention: stored.selfPendingMention === true,
    events: listOf(stored.events).flatMap(normalizeEvent).slice(-desireTimings.keptEvents),
  }
}

const growth = ({ lastInteractionAt, refractoryUntil }: DesireState, now: number): number => {
  const start = lastInteractionAt + desireTimings.growthAfter
  if (!lastInteractionAt || now <= start) return 0
  const recovered = Math.min(now, Math.max(start, refractoryUntil))
  return ((recovered - start) * desireTimings.perHourRefractory + (now - recovered) * desireTimings.perHour) / HOUR_MS
}

/** Asked whether they are an adult, the user said no: then nothing else shows or tells of desire either. */
export const refusesDesire = ({ desireEnabled, desireAdultConfirmed }: Settings): boolean =>
  !desireEnabled && !desireAdultConfirmed

/** The stored state brought up to that moment; stores nothing. */
export const advanceDesire = (stored: DesireState | undefined, now: number): DesireState => {
  const before = normalizeDesireState(stored)
  const { lastInteractionAt } = before
  const after = level(before.level + growth(before, now))
  const { maxed, growthAfter, perHour } = desireTimings
  const reachedAt =
    before.level >= maxed
      ? lastInteractionAt || now
      : Math.min(now, lastInteractionAt + growthAfter + ((maxed - before.level) / perHour) * HOUR_MS)
  return {
    ...before,
    level: after,
    want: wantForLevel(after),
    maxedSince: after >= maxed ? before.maxedSince || reachedAt : 0,
    updatedAt: Math.max(before.updatedAt, now),
  }
}

/** What a reply's hidden tag makes of the desire. */
export const applyDesireTag = (stored: DesireState | undefined, tag: DesireTag, now: number): DesireState => {
  const { releaseLevel, selfLevel, edgeRise, afterRelease, afterSelf, maxed, keptEvents } = desireTimings
  const before = advanceDesire(stored, now)
  const { delta, event, note } = tag
  const changes: Record<DesireTag['event'], Partial<DesireState> & { level: number }> = {
    none: { level: before.level + delta },
    edge: { level: Math.max(before.level, before.level + delta) + edgeRise, edgeCount: before.edgeCount + 1 },
    release: {
      level: Math.min(before.level, releaseLevel),
      refractoryUntil: now + afterRelease,
      lastReleaseAt: now,
      edgeCount: 0,
    },
    self: {
      level: Math.min(before.level, selfLevel),
      refractoryUntil: now + afterSelf,
      lastSelfAt: now,
      edgeCount: 0,
    },
  }
  const after = level(changes[event].level)
  const entry: DesireEvent = {
    at: now,
    type: event === 'none' ? 'change' : event,
    delta,
    before: before.level,
    after,
    note,
  }
  const isWorthNoting = event !== 'none' || after !== before.level || note !== ''
  return {
    ...before,
    ...changes[event],
    level: after,
    want: wantForLevel(after),
    lastInteractionAt: now,
    maxedSince: after >= maxed ? before.maxedSince || now : 0,
    /** The role may tell the user of it in its next reply. */
    selfPendingMention: event === 'self',
    events: isWorthNoting ? [...before.events, entry].slice(-keptEvents) : before.events,
  }
}
