/*
 * Checks the stored rooms and babies, each a map from which an entry that is no record falls out.
 * Fields of a room or a baby are left out when unreadable.
 */
import type { BabyEvent, Keepsake, LifeRoom, NurseryState, SpacesState, StageTransition } from '#src/life/types'
import { flag, kind, list, map, number, optional, record, text, time, words } from './shape-rules'

const room = record<Partial<LifeRoom>>({
  style: optional(kind('quiet')),
  title: optional(words),
  reading: optional(words),
  project: optional(words),
  music: optional(words),
  journal: optional(words),
  photo: optional(text),
})

/**
 * A payload without named fields accepts any record as it is; anything else becomes an empty one.
 */
const keepsake = record<Keepsake>({
  eventId: text,
  note: words,
  at: time,
  type: kind('MEMORY_LEARNED'),
  actorType: kind('system'),
  actorId: text,
  payload: record<BabyEvent['payload']>({}),
})

/**
 * The names given to `kind` are not filled in here, since `optional` replaces its fallback.
 */
const nursery = record<Partial<NurseryState>>({
  outfit: optional(kind('bunny')),
  toy: optional(kind('bear')),
  stage: optional(kind('newborn')),
  hold: optional(flag),
  heldDays: optional(number),
  keepsakes: optional(list(keepsake)),
  transitions: optional(list(record<StageTransition>({ stage: kind('newborn'), at: time }))),
})

/**
 * Any version but 1 is set to 1, while rooms and babies stay.
 */
export const spacesShape = record<SpacesState>({
  version: { read: (value) => (value === 1 ? value : undefined), fallback: () => 1 },
  rooms: map(room),
  babies: map(nursery),
})
