import type { PhoneFacts } from '#src/platform/types'
import { deepClone } from '#src/runtime/basics/clone-rules'
import { DAY_MS, isDateText } from '#src/runtime/basics/date-rules'
import { clamp, isRecord, listOf, numberOf, oneOf, recordOf, shortText, textOf } from '#src/runtime/basics/value-rules'
import { seededId } from './seed-rules'
import type { Baby, BabyDailySnapshot, BabyEvent, BabyNeed, BabyNoticeDelivery, BabySystem, CareReceipt } from './types'
import { validTimeZone } from './zone-rules'

type Moment = Pick<PhoneFacts, 'now' | 'timeZone'>

const BABY_EVENT_TYPES = [
  'BABY_CREATED',
  'CARE_GIVEN',
  'AUTO_CARE_GIVEN',
  'MILESTONE_REACHED',
  'OUTING_RECORDED',
  'GIFT_RECEIVED',
  'HEALTH_EPISODE_STARTED',
  'HEALTH_EPISODE_RESOLVED',
  'MEMORY_LEARNED',
  'DAILY_SNAPSHOT_CREATED',
] as const
export const BABY_STAGES = ['newborn', 'infant', 'toddler', 'child'] as const
export const BABY_ORIGINS = ['incubation', 'adoption', 'family', 'world_setting'] as const
const BABY_DEFAULT_NEEDS: Readonly<Record<BabyNeed, number>> = {
  satiety: 80,
  energy: 80,
  comfort: 85,
  hygiene: 85,
  stimulation: 60,
}
export const BABY_NEEDS = Object.keys(BABY_DEFAULT_NEEDS) as BabyNeed[]

const positiveInt = (value: unknown, fallback: number): number => {
  const number = numberOf(value)
  return Math.floor(number > 0 ? number : fallback)
}

const textList = (value: unknown, max: number): string[] =>
  listOf(value)
    .map((item) => shortText(item, max))
    .filter(Boolean)
    .slice(0, 100)

const flagMap = (value: unknown): Record<string, boolean> =>
  Object.fromEntries(
    Object.entries(recordOf(value))
      .map(([key, flag]) => [shortText(key, 64), flag === true || flag === 'true'] as const)
      .filter(([key]) => key),
  )

export const stageForAge = (age: number): Baby['stage'] => {
  const days = age / DAY_MS
  if (days < 90) return 'newborn'
  if (days < 365) return 'infant'
  return days < 1095 ? 'toddler' : 'child'
}

export const normalizeBaby = (value: unknown, { now, timeZone }: Moment): Baby => {
  const stored = recordOf(value)
  const needs = recordOf(stored.needs)
  const wellbeing = recordOf(stored.wellbeing)
  const attachment = recordOf(stored.attachment)
  const coParentCharacterId = shortText(stored.coParentCharacterId, 80)
  const name = shortText(stored.name, 24) || '宝宝'
  const bornAt = positiveInt(stored.bornAt, now)
  const need = (key: BabyNeed) => Math.round(clamp(numberOf(needs[key], BABY_DEFAULT_NEEDS[key]), 0, 100) * 10) / 10
  return {
    id: shortText(stored.id, 80) || seededId('baby', `${coParentCharacterId}:${name}:${bornAt}`),
    userId: 'local',
    coParentCharacterId,
    name,
    origin: oneOf(stored.origin, BABY_ORIGINS) ?? 'family',
    status: stored.status === 'paused' ? 'paused' : 'active',
    bornAt,
    timezone: validTimeZone(textOf(stored.timezone), timeZone),
    stage: oneOf(stored.stage, BABY_STAGES) ?? stageForAge(now - bornAt),
    appearanceSeed: shortText(stored.appearanceSeed, 120),
    temperamentSeed: shortText(stored.temperamentSeed, 120),
    appearanceTraits: textList(stored.appearanceTraits, 60),
    temperamentTraits: textList(stored.temperamentTraits, 60),
    needs: Object.fromEntries(BABY_NEEDS.map((key) => [key, need(key)])) as Baby['needs'],
    wellbeing: {
      healthState: wellbeing.healthState === 'unwell' ? 'unwell' : 'healthy',
      moodState: shortText(wellbeing.moodState, 24) || '平静',
    },
    attachment: {
      user: clamp(numberOf(attachment.user, 20), 0, 100),
      coParent: clamp(numberOf(attachment.coParent, 20), 0, 100),
    },
    preferences: textList(stored.preferences, 60),
    catchphrases: textList(stored.catchphrases, 60),
    milestoneFlags: flagMap(stored.milestoneFlags),
    lastSimulatedAt: positiveInt(stored.lastSimulatedAt, bornAt),
    createdAt: positiveInt(stored.createdAt, bornAt),
    updatedAt: positiveInt(stored.updatedAt, now),
    version: Math.max(1, positiveInt(stored.version, 1)),
  }
}

const actorOf = (stored: Record<string, unknown>): Pick<BabyEvent, 'actorType' | 'actorId'> => ({
  actorType: oneOf(stored.actorType, ['user', 'character']) ?? 'system',
  actorId: shortText(stored.actorId, 80),
})

const plainCopy = (value: unknown): Record<string, unknown> => deepClone(recordOf(value))

/** Nothing when the type is unknown or the baby is missing. */
const normalizeBabyEvent = (value: unknown, { now, timeZone }: Moment): BabyEvent | undefined => {
  const stored = recordOf(value)
  const type = oneOf(stored.type, BABY_EVENT_TYPES)
  const babyId = shortText(stored.babyId, 80)
  if (!type || !babyId) return undefined
  const occurredAt = positiveInt(stored.occurredAt, now)
  const key = shortText(stored.idempotencyKey, 160)
  const id = shortText(stored.id, 80) || seededId('bevent', key || `${type}:${babyId}:${occurredAt}`)
  return {
    id,
    babyId,
    type,
    ...actorOf(stored),
    occurredAt,
    localDate: isDateText(stored.localDate) ? stored.localDate : '',
    timezone: validTimeZone(textOf(stored.timezone), timeZone),
    payload: plainCopy(stored.payload),
    idempotencyKey: key || id,
    createdAt: positiveInt(stored.createdAt, now),
  }
}

const normalizeCareReceipt = (value: unknown, { now }: Pick<Moment, 'now'>): CareReceipt | undefined => {
  const stored = recordOf(value)
  const idempotencyKey = shortText(stored.idempotencyKey, 160)
  if (!idempotencyKey) return undefined
  return {
    idempotencyKey,
    babyId: shortText(stored.babyId, 80),
    ...actorOf(stored),
    action: shortText(stored.action, 32),
    result: plainCopy(stored.result),
    occurredAt: positiveInt(stored.occurredAt, now),
  }
}

const normalizeSnapshot = (value: unknown, now: number): BabyDailySnapshot | undefined => {
  const stored = recordOf(value)
  const babyId = shortText(stored.babyId, 80)
  if (!babyId || !isDateText(stored.localDate)) return undefined
  return {
    id: shortText(stored.id, 80) || seededId('bsnap', `${babyId}:${stored.localDate}`),
    babyId,
    localDate: stored.localDate,
    summary: shortText(stored.summary, 400),
    createdAt: positiveInt(stored.createdAt, now),
  }
}

const normalizeDelivery = (value: unknown, now: number): BabyNoticeDelivery | undefined => {
  const stored = recordOf(value)
  const key = shortText(stored.key, 160) || shortText(stored.idempotencyKey, 160)
  if (!key) return undefined
  return {
    id: shortText(stored.id, 80) || seededId('bnotif', key),
    babyId: shortText(stored.babyId, 80),
    key,
    sentAt: positiveInt(stored.sentAt, now),
  }
}

/** Each stored element, normalised; of several with the same key the first one. */
const distinct = <T>(value: unknown, normalize: (item: unknown) => T | undefined, keyOf: (item: T) => string): T[] => {
  const found = new Map<string, T>()
  for (const stored of listOf(value)) {
    const item = isRecord(stored) ? normalize(stored) : undefined
    if (item && !found.has(keyOf(item))) found.set(keyOf(item), item)
  }
  return [...found.values()]
}

export const normalizeBabySystem = (value: unknown, moment: Moment): BabySystem => {
  const stored = recordOf(value)
  return {
    schemaVersion: 1,
    babies: distinct(
      stored.babies,
      (baby) => normalizeBaby(baby, moment),
      ({ id }) => id,
    ),
    events: distinct(
      stored.events,
      (event) => normalizeBabyEvent(event, moment),
      ({ idempotencyKey }) => idempotencyKey,
    ).slice(-4000),
    actionReceipts: distinct(
      stored.actionReceipts,
      (receipt) => normalizeCareReceipt(receipt, moment),
      ({ idempotencyKey }) => idempotencyKey,
    ).slice(-2000),
    dailySnapshots: distinct(
      stored.dailySnapshots,
      (snapshot) => normalizeSnapshot(snapshot, moment.now),
      ({ id }) => id,
    )
      .sort((a, b) => a.createdAt - b.createdAt)
      .slice(-2000),
    notificationDeliveries: distinct(
      stored.notificationDeliveries,
      (delivery) => normalizeDelivery(delivery, moment.now),
      ({ key }) => key,
    ).slice(-500),
  }
}
