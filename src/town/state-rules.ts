import { HOUR_MS } from '#src/runtime/basics/date-rules'
import { isRecord } from '#src/runtime/basics/value-rules'
import {
  flag,
  kind,
  list,
  makeSound,
  map,
  number,
  optional,
  record,
  rows,
  type Shape,
  text,
  texts,
  time,
  usually,
  words,
} from '#src/runtime/shapes/shape-rules'
import { isPlaceUnlocked } from './places/place-rules'
import type {
  CityDate,
  CityInvitation,
  CityMemory,
  CityNoticeDelivery,
  CityPartner,
  CityPersonId,
  CityPlace,
  CityPosition,
  CityScene,
  CityState,
  CityUnlock,
  CityVisit,
  LifePlan,
  ResidenceChoice,
  SceneMessage,
  TrackingRequest,
} from './types'

const unlock = record<CityUnlock>({ at: time, rule: kind('shared-places-v1'), count: number })

const place = record<CityPlace>({
  id: text,
  name: words,
  icon: text,
  district: text,
  x: number,
  y: number,
  locked: optional(flag),
  owner: optional(text),
  note: optional(words),
  residence: optional(text),
  residenceKind: optional(kind('bay')),
  residenceType: optional(text),
})

const visit = record<CityVisit>({
  id: text,
  key: text,
  actor: text,
  placeId: text,
  at: time,
  source: kind('checkin'),
  visibility: kind('private'),
  note: words,
})

const position = record<CityPosition>({
  placeId: text,
  at: time,
  until: time,
  source: kind('checkin'),
  visibility: kind('private'),
  entryId: optional(text),
})

const memory = record<CityMemory>({
  id: text,
  placeId: text,
  actor: text,
  title: words,
  content: words,
  participants: texts,
  status: kind('pending'),
  sourceMessageId: text,
  createdAt: time,
})

const invitation = record<CityInvitation>({
  id: text,
  key: text,
  actorId: text,
  sender: text,
  placeId: text,
  note: words,
  status: kind('cancelled'),
  createdAt: time,
  expiresAt: time,
  departAt: optional(time),
  arriveAt: optional(time),
  endsAt: optional(time),
  respondedAt: optional(time),
  arrivedAt: optional(time),
  metAt: optional(time),
  kind: optional(kind('encounter')),
  visitKey: optional(text),
  trackingGrant: optional(text),
})

const lifePlan = record<LifePlan>({
  actorId: text,
  startAt: time,
  endAt: time,
  placeId: text,
  title: words,
  description: words,
})

const sceneMessage = record<SceneMessage>({
  id: text,
  speaker: text,
  name: words,
  content: words,
  at: time,
  audience: texts,
})

const scene = record<CityScene>({
  id: text,
  key: text,
  placeId: text,
  status: kind('closed'),
  members: texts,
  participants: texts,
  createdAt: time,
  revision: usually(1, number),
  roundNeeded: number,
  roundDone: number,
  newcomers: texts,
  silent: optional(texts),
  messages: rows(sceneMessage),
  events: list(record<CityScene['events'][number]>({ at: time, joined: texts, left: texts })),
  error: text,
  endedAt: optional(time),
  memorySkipped: optional(map(flag)),
})

const noticeDelivery = record<CityNoticeDelivery>({
  key: text,
  visitKey: text,
  actor: text,
  status: kind('cancelled'),
  permission: text,
  at: time,
  reason: optional(words),
})

const trackingRequest = record<TrackingRequest>({
  id: text,
  actorId: text,
  note: words,
  status: kind('expired'),
  createdAt: time,
})

const versionOne: Shape<1> = { read: (value) => (value === 1 ? value : undefined), fallback: () => 1 }

const city = record<CityState>({
  version: usually(1, versionOne),
  enabled: flag,
  unlocks: map(map(unlock)),
  places: rows(place),
  visits: rows(visit),
  memories: rows(memory),
  invitations: rows(invitation),
  lifePlans: list(lifePlan),
  scenes: rows(scene),
  noticeDeliveries: list(noticeDelivery),
  trackingRequests: rows(trackingRequest),
  socialEnabled: usually(true, flag),
  socialEpoch: optional(number),
  allowDormant: flag,
  partner: record<CityPartner>({ actorId: text, tracking: flag, grantedAt: time, grantId: text }),
  positions: map(position),
  homes: map(text),
  residences: map(record<ResidenceChoice>({ kind: text, name: words })),
})

/** Stored towns are values, so each is checked once: every chat turn reads it, and it grows for years. */
const checked = new WeakMap<object, CityState>()

/** The very record when it is sound. Fails when a newer version of the app wrote it. */
export const normalizeCityState = (stored: unknown): CityState => {
  if (!isRecord(stored)) return makeSound(city, {})
  const known = checked.get(stored)
  if (known) return known
  if (typeof stored.version === 'number' && stored.version > 1) {
    throw new Error('这份小城数据来自更新版本，请先更新应用')
  }
  const state = makeSound(city, stored)
  checked.set(stored, state)
  return state
}

/** Where the person is now; nothing when it is nowhere. */
export const livePosition = (state: CityState, person: CityPersonId, now: number): CityPosition | undefined => {
  const position = state.positions[person]
  return position && position.until > now && isPlaceUnlocked(state, position.placeId, person) ? position : undefined
}

export const livePositions = (state: CityState, now: number): Record<CityPersonId, CityPosition> =>
  Object.fromEntries(Object.entries(state.positions).filter(([person]) => livePosition(state, person, now)))

/** The person leaves the place, for nowhere. */
export const withoutPosition = (state: CityState, person: CityPersonId): CityState => {
  if (!state.positions[person]) return state
  const { [person]: _, ...positions } = state.positions
  return { ...state, positions }
}

const UNDER_WAY: CityInvitation['status'][] = ['pending', 'accepted', 'arrived']

/**
 * Takes out who cannot be there: roles that were deleted, and whoever came "later" because the clock was set back.
 * With a deleted role nobody meets any more.
 */
export const withoutGhosts = (state: CityState, people: CityPersonId[], now: number): CityState => {
  const isReal = ([person, { at }]: [string, CityPosition]) => people.includes(person) && at < now + HOUR_MS
  const isOff = ({ actorId, status }: CityInvitation) => UNDER_WAY.includes(status) && !people.includes(actorId)
  const positions = Object.entries(state.positions)
  if (positions.every(isReal) && !state.invitations.some(isOff)) return state
  return {
    ...state,
    positions: Object.fromEntries(positions.filter(isReal)),
    invitations: state.invitations.map((one) => (isOff(one) ? { ...one, status: 'cancelled' } : one)),
  }
}

export const NO_PARTNER: CityPartner = { actorId: '', tracking: false, grantedAt: 0, grantId: '' }

/** The partner's right to see private visits begins with the grant. */
const partnerSeesCheckin = ({ partner }: Pick<CityState, 'partner'>, roleId: string, at: number): boolean =>
  partner.actorId === roleId && partner.tracking && at > partner.grantedAt

/** What a role did in answer to a private visit was allowed by the grant of then. */
const isWithdrawn = ({ partner }: CityState, { trackingGrant }: CityInvitation): boolean =>
  Boolean(trackingGrant) && trackingGrant !== partner.grantId

/**
 * The meetings that the role has agreed to, until they are over, and those since then that it has kept. They go by the
 * clock: the town itself moves on only when somebody looks at it.
 */
export const datesOf = (state: CityState, roleId: string, now: number, since = now): CityDate[] =>
  state.invitations.flatMap((invitation) => {
    const { actorId, status, placeId, departAt = 0, arriveAt = 0, endsAt = 0 } = invitation
    const isAgreed = status === 'arrived' || status === (endsAt > now ? 'accepted' : 'finished')
    const isOwn = actorId === roleId && isAgreed && endsAt > since
    const holds = isOwn && isPlaceUnlocked(state, placeId, roleId) && !isWithdrawn(state, invitation)
    return holds ? [{ placeId, departAt, arriveAt, endsAt }] : []
  })

/** Whether the role may know that the user was there, or is. */
const mayKnowOfUser = (state: CityState, roleId: string, { visibility, at }: { visibility: string; at: number }) =>
  visibility === 'public' || partnerSeesCheckin(state, roleId, at)

/** Whether the role may notice this visit of the user while the user still stays. */
export const canNoticeCheckin = (
  state: CityState,
  roleId: string,
  visit: CityVisit | undefined,
  now: number,
): boolean => {
  const stay = livePosition(state, 'user', now)
  return (
    state.socialEnabled &&
    visit?.actor === 'user' &&
    isPlaceUnlocked(state, visit.placeId, roleId) &&
    stay?.placeId === visit.placeId &&
    stay.at === visit.at &&
    mayKnowOfUser(state, roleId, visit)
  )
}

/** Takes back encounters whose reason is gone: the user left, scenes are off, or the right to know was withdrawn. */
export const cancelStaleEncounters = (state: CityState, now: number): CityState => {
  const isStale = (invitation: CityInvitation) => {
    const { kind, status, actorId, visitKey } = invitation
    if (kind !== 'encounter' || status !== 'accepted') return false
    if (isWithdrawn(state, invitation)) return true
    const noticed = state.visits.find(({ key }) => key === visitKey)
    return !canNoticeCheckin(state, actorId, noticed, now)
  }
  if (!state.invitations.some(isStale)) return state
  const invitations = state.invitations.map((one) => (isStale(one) ? { ...one, status: 'cancelled' as const } : one))
  return { ...state, invitations }
}

/** The last so many that pass, in their order. It looks from the end: these lists are never trimmed. */
const lastOf = <Item>(items: readonly Item[], count: number, test: (item: Item) => boolean): Item[] => {
  const found: Item[] = []
  for (let at = items.length - 1; at >= 0 && found.length < count; at -= 1) {
    if (test(items[at]!)) found.unshift(items[at]!)
  }
  return found
}

/** All that one role may know of the town. */
export type CityCharacterView = Pick<
  CityState,
  'version' | 'places' | 'invitations' | 'positions' | 'visits' | 'memories'
>

export const characterCityView = (state: CityState, roleId: string, now: number): CityCharacterView => {
  const { user, ...roles } = livePositions(state, now)
  return {
    version: state.version,
    places: state.places,
    invitations: lastOf(state.invitations, 20, (one) => one.actorId === roleId && !isWithdrawn(state, one)),
    positions: user && mayKnowOfUser(state, roleId, user) ? { ...roles, user } : roles,
    visits: lastOf(
      state.visits,
      40,
      (visit) => visit.actor === roleId || (visit.actor === 'user' && mayKnowOfUser(state, roleId, visit)),
    ),
    memories: lastOf(state.memories, 25, ({ actor, status }) => actor === roleId && status === 'saved'),
  }
}
