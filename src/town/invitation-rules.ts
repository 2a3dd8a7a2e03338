import { DAY_MS, HOUR_MS, MINUTE_MS } from '#src/runtime/basics/date-rules'
import { clamp, shortText } from '#src/runtime/basics/value-rules'
import { isPlaceUnlocked } from './places/place-rules'
import { recordVisit } from './places/visit-rules'
import { livePosition, withoutPosition } from './state-rules'
import type { CityInvitation, CityPersonId, CityPlace, CityState, TravelPlan } from './types'

/** A stretch of a role's time that is taken. */
export interface BusyBlock {
  startAt: number
  endAt: number
}

const STAY_MS = HOUR_MS
/** Without a place to start from. */
const USUAL_TRAVEL_MINUTES = 15

export interface InvitationInput {
  id: string
  actorId: string
  sender: CityPersonId
  placeId: string
  note?: unknown
  key: string
  now: number
}

const replaceInvitation = (state: CityState, next: CityInvitation): CityState => ({
  ...state,
  invitations: state.invitations.map((one) => (one.id === next.id ? next : one)),
})

/** The same people have that place before them, and no answer yet. */
export const isOpenInvitation = (
  { status, expiresAt, actorId, sender, placeId }: CityInvitation,
  wanted: Pick<InvitationInput, 'actorId' | 'sender' | 'placeId' | 'now'>,
): boolean =>
  status === 'pending' &&
  expiresAt > wanted.now &&
  actorId === wanted.actorId &&
  sender === wanted.sender &&
  placeId === wanted.placeId

/** There is one open invitation to a place; new words on it take the place of the old ones. */
export const addInvitation = (state: CityState, input: InvitationInput): CityState => {
  const { id, actorId, sender, placeId, key, now } = input
  const note = shortText(input.note, 400)
  const open = state.invitations.find((one) => isOpenInvitation(one, input))
  if (open) return note && note !== open.note ? replaceInvitation(state, { ...open, note }) : state
  if (state.invitations.some((one) => one.key === key)) return state
  const invitation: CityInvitation = {
    id,
    key,
    actorId,
    sender,
    placeId,
    note,
    status: 'pending',
    createdAt: now,
    expiresAt: now + DAY_MS,
  }
  return { ...state, invitations: [...state.invitations, invitation] }
}

const travelMinutes = (from: CityPlace | undefined, to: CityPlace | undefined): number => {
  if (from?.id === to?.id) return 0
  if (!from || !to) return USUAL_TRAVEL_MINUTES
  return clamp(Math.round(Math.hypot(from.x - to.x, from.y - to.y) / 3), 5, 30)
}

/** The first time at which the role can go, stay an hour and miss nothing else. Fails when there is none. */
export const scheduleTravel = (
  state: CityState,
  invitation: Pick<CityInvitation, 'id' | 'actorId' | 'placeId' | 'expiresAt'>,
  places: readonly CityPlace[],
  busy: readonly BusyBlock[],
  now: number,
): TravelPlan => {
  const { id, actorId, placeId, expiresAt } = invitation
  if (!isPlaceUnlocked(state, placeId, actorId)) throw new Error('这个地点尚未与你解锁')
  const placeOf = (wanted: string | undefined) => places.find((place) => place.id === wanted)
  const start = livePosition(state, actorId, now)?.placeId
  const travel = travelMinutes(placeOf(start), placeOf(placeId)) * MINUTE_MS

  const appointments = state.invitations.flatMap((one) =>
    one.actorId === actorId && one.id !== id && (one.status === 'accepted' || one.status === 'arrived')
      ? [{ startAt: one.departAt ?? 0, endAt: one.endsAt ?? 0 }]
      : [],
  )
  const blocks = [...busy, ...appointments].filter(({ endAt }) => endAt > now).sort((a, b) => a.startAt - b.startAt)
  let departAt = now
  for (const { startAt, endAt } of blocks) {
    if (startAt < departAt + travel + STAY_MS && endAt > departAt) departAt = endAt
  }
  const arriveAt = departAt + travel
  if (arriveAt + STAY_MS > expiresAt) {
    throw new Error('这段时间的安排太满，邀请有效期内没有空闲，换个时间再约吧')
  }
  return { departAt, arriveAt, endsAt: arriveAt + STAY_MS }
}

export interface Answer {
  id: string
  responder: CityPersonId
  accept: boolean
  places: readonly CityPlace[]
  busy?: readonly BusyBlock[]
  now: number
}

export const respondInvitation = (
  state: CityState,
  { id, responder, accept, places, busy = [], now }: Answer,
): CityState => {
  const invitation = state.invitations.find((one) => one.id === id)
  if (!invitation) throw new Error('邀请不存在')
  const addressee = invitation.sender === 'user' ? invitation.actorId : 'user'
  if (responder !== addressee) throw new Error('只能回应发给自己的邀请')
  if (invitation.status !== 'pending') throw new Error('这份邀请已经处理过了')
  if (invitation.expiresAt <= now) throw new Error('这份邀请已经过期')
  return replaceInvitation(state, {
    ...invitation,
    ...(accept
      ? { status: 'accepted', ...scheduleTravel(state, invitation, places, busy, now) }
      : { status: 'declined' }),
    respondedAt: now,
  })
}

export interface AdvanceOptions {
  places: readonly CityPlace[]
  busyForActor(roleId: string): readonly BusyBlock[]
  canAdvance?(roleId: string): boolean
  now: number
}

/** An accepted invitation whose plan no longer fits is planned anew; what fits nowhere expires. */
const replanned = (
  state: CityState,
  invitation: CityInvitation,
  busy: readonly BusyBlock[],
  { places, now }: AdvanceOptions,
): CityInvitation => {
  const { departAt = 0, endsAt = 0 } = invitation
  if (!busy.some((block) => block.startAt < endsAt && block.endAt > Math.max(now, departAt))) return invitation
  try {
    return { ...invitation, ...scheduleTravel(state, invitation, places, busy, now) }
  } catch {
    return { ...invitation, status: 'expired' }
  }
}

const arrive = (state: CityState, invitation: CityInvitation, now: number): CityState => {
  const { id, actorId, placeId, note, endsAt = now } = invitation
  const visited = recordVisit(state, {
    actor: actorId,
    placeId,
    at: now,
    key: `invite:${id}`,
    source: 'invitation',
    note,
  })
  const position = visited.positions[actorId]
  const positions = position
    ? { ...visited.positions, [actorId]: { ...position, source: 'invitation' as const, until: endsAt } }
    : visited.positions
  return replaceInvitation({ ...visited, positions }, { ...invitation, status: 'arrived', arrivedAt: now })
}

const goOnWithAccepted = (state: CityState, before: CityInvitation, options: AdvanceOptions): CityState => {
  const { now } = options
  if (now >= (before.endsAt ?? 0)) return replaceInvitation(state, { ...before, status: 'missed' })
  const invitation = replanned(state, before, options.busyForActor(before.actorId), options)
  const planned = invitation === before ? state : replaceInvitation(state, invitation)
  if (invitation.status !== 'accepted') return planned
  if (now >= (invitation.arriveAt ?? 0)) return arrive(planned, invitation, now)
  const isOnItsWay = now >= (invitation.departAt ?? 0)
  return isOnItsWay ? withoutPosition(planned, invitation.actorId) : planned
}

const goOnWithArrived = (state: CityState, before: CityInvitation, options: AdvanceOptions): CityState => {
  const { now } = options
  const { actorId, placeId, endsAt: planned = 0 } = before
  const calls = options
    .busyForActor(actorId)
    .filter(({ startAt, endAt }) => endAt > now && startAt < planned)
    .map(({ startAt }) => startAt)
  const endsAt = Math.min(planned, Math.max(now, Math.min(...calls)))
  const position = state.positions[actorId]
  const staysLonger = position?.source === 'invitation' && position.placeId === placeId && position.until > endsAt
  const status = now >= endsAt ? 'finished' : 'arrived'
  if (endsAt === planned && status === 'arrived' && !staysLonger) return state
  const next = replaceInvitation(state, { ...before, endsAt, status })
  return staysLonger ? { ...next, positions: { ...next.positions, [actorId]: { ...position, until: endsAt } } } : next
}

const advance = (state: CityState, invitation: CityInvitation, options: AdvanceOptions): CityState => {
  const { id, status, placeId, actorId, expiresAt } = invitation
  if (status === 'arrived') return goOnWithArrived(state, invitation, options)
  if (status !== 'pending' && status !== 'accepted') return state
  if (!isPlaceUnlocked(state, placeId, actorId)) return replaceInvitation(state, { ...invitation, status: 'cancelled' })
  if (status === 'pending') {
    return expiresAt <= options.now ? replaceInvitation(state, { ...invitation, status: 'expired' }) : state
  }
  const next = goOnWithAccepted(state, invitation, options)
  const arrived = next.invitations.find((one) => one.id === id && one.status === 'arrived')
  return arrived ? goOnWithArrived(next, arrived, options) : next
}

/** Lets time pass for every invitation: roles set out, arrive and leave. */
export const advanceInvitations = (state: CityState, options: AdvanceOptions): CityState =>
  state.invitations.reduce(
    (running, { actorId }, at) =>
      options.canAdvance && !options.canAdvance(actorId)
        ? running
        : advance(running, running.invitations[at]!, options),
    state,
  )

/** Notes which invitations both have kept: of the user's stay nothing else tells later. */
export const noteMeetings = (state: CityState, now: number): CityState => {
  const placeOf = (person: CityPersonId) => livePosition(state, person, now)?.placeId
  const isKept = ({ status, metAt, placeId, actorId }: CityInvitation) =>
    status === 'arrived' && !metAt && placeOf('user') === placeId && placeOf(actorId) === placeId
  if (!state.invitations.some(isKept)) return state
  return { ...state, invitations: state.invitations.map((one) => (isKept(one) ? { ...one, metAt: now } : one)) }
}
