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
import type { DriveKey, EmbodiedState, SenseKey } from '../types'

const defaultDrives: Readonly<Record<DriveKey, number>> = {
  attachment: 0.08,
  curiosity: 0.12,
  reflection: 0.08,
  duty: 0.05,
  social: 0.1,
  fatigue: 0.06,
  libido: 0.06,
  stress: 0.05,
}

export const EMBODIED_DRIVES = Object.keys(defaultDrives) as DriveKey[]
export const EMBODIED_SENSES: readonly SenseKey[] = ['touch', 'smell', 'taste', 'sound']

export const KEPT_IDS = 180
export const KEPT_METRICS = 24

/** What a touch leaves that names no part of the body. */
export const CLOSENESS = '贴近'

export const newEmbodiedState = (at: number): EmbodiedState => {
  const sense = () => ({ value: 0, label: '', at })
  return {
    schemaVersion: 1,
    drives: { ...defaultDrives },
    driveAt: at,
    senses: { touch: sense(), smell: sense(), taste: sense(), sound: sense() },
    arousal: {
      value: 0,
      at,
      refractoryUntil: 0,
      reserve: 1,
      reserveAt: at,
      lastQuality: '',
      lastOutput: '',
      processedEventIds: [],
      completedReleaseIds: [],
    },
    lastIntimacyAt: 0,
    solo: {
      phase: 'idle',
      startedAt: 0,
      mode: '',
      chord: '',
      pendingHandoff: '',
      metrics: [],
      lastInteractionAt: at,
    },
  }
}

const share = (value: unknown, fallback: number): number => clamp(numberOf(value, fallback), 0, 1)
const recentIds = (value: unknown): string[] => listOf(value).map(textOf).filter(Boolean).slice(-KEPT_IDS)

export const fromKeys = <K extends string, V>(keys: readonly K[], make: (key: K) => V): Record<K, V> =>
  Object.fromEntries(keys.map((key) => [key, make(key)])) as Record<K, V>

export const normalizeEmbodiedState = (value: unknown, now: number): EmbodiedState => {
  const stored = recordOf(value)
  const drives = recordOf(stored.drives)
  const senses = recordOf(stored.senses)
  const arousal = recordOf(stored.arousal)
  const solo = recordOf(stored.solo)
  const fresh = newEmbodiedState(nonNegative(stored.driveAt, now))
  return {
    schemaVersion: 1,
    drives: fromKeys(EMBODIED_DRIVES, (key) => share(drives[key], fresh.drives[key])),
    driveAt: fresh.driveAt,
    senses: fromKeys(EMBODIED_SENSES, (key) => {
      const sense = recordOf(senses[key])
      return {
        value: share(sense.value, 0),
        label: shortText(sense.label, 24),
        at: nonNegative(sense.at, fresh.driveAt),
      }
    }),
    arousal: {
      value: share(arousal.value, 0),
      at: nonNegative(arousal.at, fresh.arousal.at),
      refractoryUntil: nonNegative(arousal.refractoryUntil, fresh.arousal.refractoryUntil),
      reserve: share(arousal.reserve, 1),
      reserveAt: nonNegative(arousal.reserveAt, fresh.arousal.reserveAt),
      lastQuality: shortText(arousal.lastQuality, 36),
      lastOutput: shortText(arousal.lastOutput, 40),
      processedEventIds: recentIds(arousal.processedEventIds),
      completedReleaseIds: recentIds(arousal.completedReleaseIds),
    },
    lastIntimacyAt: nonNegative(stored.lastIntimacyAt, 0),
    solo: {
      phase: oneOf(solo.phase, ['idle', 'warming', 'completed']) ?? 'idle',
      startedAt: nonNegative(solo.startedAt, fresh.solo.startedAt),
      mode: oneOf(solo.mode, ['recall', 'fantasy', 'mix']) ?? '',
      chord: shortText(solo.chord, 64),
      pendingHandoff: shortText(solo.pendingHandoff, 100),
      metrics: listOf(solo.metrics)
        .slice(-KEPT_METRICS)
        .map(recordOf)
        .map(({ at, mode, chord }) => ({
          at: nonNegative(at, 0),
          mode: shortText(mode, 20),
          chord: shortText(chord, 64),
        })),
      lastInteractionAt: nonNegative(solo.lastInteractionAt, fresh.solo.lastInteractionAt),
    },
  }
}

/** The same body for a minor: it knows no desire, and remembers none. */
export const withoutDesire = (body: EmbodiedState): EmbodiedState => {
  const { arousal, solo, lastIntimacyAt } = newEmbodiedState(body.driveAt)
  const { touch } = body.senses
  return {
    ...body,
    drives: { ...body.drives, libido: 0 },
    senses: { ...body.senses, touch: { ...touch, label: touch.label && CLOSENESS } },
    arousal: { ...arousal, processedEventIds: body.arousal.processedEventIds },
    solo: { ...solo, lastInteractionAt: body.solo.lastInteractionAt },
    lastIntimacyAt,
  }
}
