import { oneOf, textOf } from '#src/runtime/basics/value-rules'
import { seededId } from '../seed-rules'
import type { Baby, BabyEvent, BabyNeed, BabySystem, CareReceipt } from '../types'
import { localDateInZone } from '../zone-rules'

export const BABY_CARE_ACTIONS = ['feed', 'sleep', 'clean', 'play', 'hug'] as const
export type CareAction = (typeof BABY_CARE_ACTIONS)[number]

export const careActionOf = (value: unknown): CareAction | undefined => oneOf(value, BABY_CARE_ACTIONS)

/** The care that helps a need. */
export const NEED_CARE_ACTION: Readonly<Record<BabyNeed, CareAction>> = {
  satiety: 'feed',
  energy: 'sleep',
  hygiene: 'clean',
  stimulation: 'play',
  comfort: 'hug',
}

interface Happening {
  type: BabyEvent['type']
  at: number
  /** Of two events with the same key only the first is kept. */
  key: string
  payload: BabyEvent['payload']
  actorType?: BabyEvent['actorType']
  actorId?: string
}

export const babyEvent = (
  { id, timezone }: Pick<Baby, 'id' | 'timezone'>,
  { type, at, key, payload, actorType = 'system', actorId = '' }: Happening,
): BabyEvent => {
  const idempotencyKey = `baby:${id}:${key}`
  return {
    id: seededId('bevent', idempotencyKey),
    babyId: id,
    type,
    actorType,
    actorId,
    occurredAt: at,
    localDate: localDateInZone(at, timezone),
    timezone,
    payload,
    idempotencyKey,
    createdAt: at,
  }
}

const receiptOf = ({ idempotencyKey, babyId, actorType, actorId, payload, occurredAt }: BabyEvent): CareReceipt => ({
  idempotencyKey,
  babyId,
  actorType,
  actorId,
  action: textOf(payload.action),
  result: { ok: true },
  occurredAt,
})

/** The system with the events that it does not know yet, and a receipt for each care among them. */
export const appendBabyEvents = (
  system: BabySystem,
  { babyId, coParentCharacterId, events }: { babyId: string; coParentCharacterId: string; events: BabyEvent[] },
): BabySystem => {
  const baby = system.babies.find(({ id }) => id === babyId)
  if (!baby) throw new Error('宝宝不存在或已被删除')
  if (!coParentCharacterId || coParentCharacterId !== baby.coParentCharacterId) {
    throw new Error('只有绑定的共同养育角色可以写入这个宝宝的事件')
  }
  const known = new Set(system.events.map(({ idempotencyKey }) => idempotencyKey))
  const fresh = events.filter(({ idempotencyKey }) => !known.has(idempotencyKey) && known.add(idempotencyKey))
  if (!fresh.length) return system
  const receipts = fresh.filter(({ type }) => type === 'CARE_GIVEN').map(receiptOf)
  return {
    ...system,
    events: [...system.events, ...fresh].slice(-4000),
    actionReceipts: [...system.actionReceipts, ...receipts].slice(-2000),
  }
}
