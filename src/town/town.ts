import type { TimelineEntry, WorldTimeline } from '#src/life/types'
import { boundsOfDate } from '#src/life/zone-rules'
import { deepClone } from '#src/runtime/basics/clone-rules'
import { deepFreeze } from '#src/runtime/basics/frozen-rules'
import { isRecord } from '#src/runtime/basics/value-rules'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import { besideDates, dayWithDates, lifeEntriesFor, plannedPlace, plansToTell } from './places/life-entry-rules'
import { cityPlacesFor, findCityPlace, placeNameIn, requireOpenPlace } from './places/place-rules'
import { datesOf, livePosition, NO_PARTNER, normalizeCityState } from './state-rules'
import type { TownChanges } from './town-changes'
import { cityPromptText } from './town-prompt-rules'
import type { CityCard, CityPersonId, CityPlace, CitySnapshot, CityState } from './types'

/**
 * The made-up town of the phone apps, as it is now. Every chat turn asks it, so nothing here copies the town
 * but the snapshot.
 */
export interface Town {
  /**
   * While a role or the user is described as a minor, the role is no partner and has opened no hidden place. Fails when
   * a newer version of the app has written the town; the record is then left alone.
   */
  state(): CityState
  /** Whether there is a town to speak of. One that cannot be read counts as none. */
  enabled(): boolean
  /** The places as that person finds them; the user without one. */
  placesFor(viewer?: CityPersonId, state?: CityState): CityPlace[]
  /** The partner of the user. */
  isPartner(roleId: string): boolean
  /** The role has an invitation of the user to answer. */
  hasPendingUserInvite(roleId: string): boolean
  /** What the role is told of the town; empty while it is off. */
  prompt(roleId: string): string
  /** The card that the user sends the role, with nothing in it but what holds. Fails when it does not hold. */
  userCard(card: CityCard, roleId: string): CityCard
  getCityMap(): CitySnapshot
  getCityPlace(key: string): CityPlace | null
  /** Where an invitation or its own feet took the role, out of its planned day: a place or the way there. Or empty. */
  getCityOuting(roleId: string): string
  /** What the role's dates leave of its free time. */
  besideDates(roleId: string, entries: TimelineEntry[]): TimelineEntry[]
  /** The role's day with its dates in it, kept ones and those ahead. */
  getDayWithDates(day: WorldTimeline): TimelineEntry[]
  /** Where the role and the user met by invitation, between those moments. */
  meetingPlaces(roleId: string, times: { start: number; end: number }): string[]
  /** All that changes the town. It is loaded when it is first needed. */
  changes(): Promise<TownChanges>
}

/** A role speaks from a town that is up to date, if that can be had. */
export const refreshTownForTurn = async (rt: Runtime): Promise<void> => {
  if (!rt.town.enabled()) return
  const tag = rt.phone.platform === 'android' ? '[android-city-chat-sync]' : '[city-chat-sync]'
  await logFailure(tag, async () => (await rt.town.changes()).refreshIfStale())
}

/**
 * The copies that screens have of what is stored. A record of the town is a value: it is copied only once, so the copy
 * is frozen, and who writes into it hears so at once.
 */
const copies = new WeakMap<object, unknown>()

const copyOf = <Part>(part: Part): Part => {
  if (Array.isArray(part)) return part.map(copyOf) as Part
  if (!isRecord(part)) return part
  if (!copies.has(part)) copies.set(part, deepFreeze(deepClone(part)))
  return copies.get(part) as Part
}

export const createTown = (rt: Runtime): Town => {
  let changes: Promise<TownChanges> | undefined
  const stored = () => normalizeCityState(rt.records.db().iosCity)
  const state = (): CityState => {
    const { partner, unlocks, ...town } = stored()
    const isHidden = partner.actorId !== '' && rt.roles.isWithMinor(partner.actorId)
    // What the user found with a role that was deleted since stays open.
    const shown = Object.entries(unlocks).filter(([roleId]) => !rt.roles.minorSign(roleId))
    return { ...town, partner: isHidden ? NO_PARTNER : partner, unlocks: Object.fromEntries(shown) }
  }
  const roles = () => rt.records.settings().profiles
  const placesFor: Town['placesFor'] = (viewer, of = state()) => cityPlacesFor(of, roles(), viewer)

  const enabled = () => {
    if (rt.phone.platform === 'web') return false
    try {
      return stored().enabled
    } catch (error) {
      console.warn('[town]', error)
      return false
    }
  }

  const nameIn = (town: CityState, placeId: string, viewer?: CityPersonId) =>
    placeNameIn(placesFor(viewer, town), placeId)

  /** It is given the town: each look at it judges anew who is a minor. */
  const outingIn = (town: CityState, roleId: string, viewer?: CityPersonId): string => {
    const now = rt.phone.clock.now()
    const date = datesOf(town, roleId, now).find(({ departAt }) => departAt <= now)
    const position = livePosition(town, roleId, now)
    // From its date the role may have gone on somewhere else.
    if (position && position.source !== 'life' && position.at >= (date?.arriveAt ?? 0)) {
      return nameIn(town, position.placeId, viewer)
    }
    if (!date) return ''
    const name = nameIn(town, date.placeId, viewer)
    return date.arriveAt > now ? `去${name}的路上` : name
  }

  const isPartner = (roleId: string) => stored().partner.actorId === roleId && !rt.roles.isWithMinor(roleId)

  return {
    state,
    enabled,
    placesFor,
    isPartner,

    hasPendingUserInvite: (roleId) =>
      state().invitations.some(
        ({ actorId, sender, status, expiresAt }) =>
          actorId === roleId && sender === 'user' && status === 'pending' && expiresAt > rt.phone.clock.now(),
      ),

    prompt(roleId) {
      if (!enabled()) return ''
      const now = rt.phone.clock.now()
      const town = state()
      const outing = outingIn(town, roleId, roleId)
      const dates = datesOf(town, roleId, now).map((date) => ({
        ...date,
        location: nameIn(town, date.placeId, roleId),
      }))
      return cityPromptText(town, roleId, {
        places: placesFor(roleId, town),
        outing,
        plans: plansToTell(rt.records.db(), roleId, now, { outing, dates }),
        plannedPlace: plannedPlace(rt.records.db(), roleId, now),
        isPartner: isPartner(roleId),
        now,
      })
    },

    userCard({ placeId, invitationId }, roleId) {
      rt.roles.requireRole(roleId)
      const place = requireOpenPlace(placesFor(roleId), placeId)
      if (!invitationId) return { placeId: place.id }
      const invitation = state().invitations.find(({ id }) => id === invitationId)
      if (invitation?.actorId !== roleId || invitation.sender !== 'user' || invitation.placeId !== place.id) {
        throw new Error('这份邀请不属于当前角色')
      }
      return { placeId: place.id, invitationId }
    },

    getCityMap() {
      const { places: _, ...stored } = state()
      const parts = Object.entries(stored).map(([name, part]) => [name, copyOf(part)])
      const { userProfile, character: active, worldSystem } = rt.records.settings()
      const now = rt.phone.clock.now()
      const user = { id: 'user', name: rt.roles.userDisplayName(), avatar: userProfile.avatar || active.userAvatar }
      const people = roles().map(({ id, character }) => ({
        id,
        name: character.name || 'TA',
        avatar: character.avatar,
      }))
      return {
        ...(Object.fromEntries(parts) as typeof stored),
        places: placesFor().map((place) => ({ ...place })),
        people: [user, ...people],
        lifeEnabled: worldSystem.enabled,
        life: Object.fromEntries(roles().map(({ id }) => [id, lifeEntriesFor(rt.records.db(), id, now)])),
      }
    },

    getCityPlace(key) {
      const place = findCityPlace(placesFor(), key)
      return place ? { ...place } : null
    },

    getCityOuting: (roleId) => (enabled() ? outingIn(state(), roleId) : ''),

    besideDates: (roleId, entries) =>
      enabled() ? besideDates(entries, datesOf(state(), roleId, rt.phone.clock.now())) : entries,

    getDayWithDates({ characterId, localDate, timezone, entries }) {
      if (!enabled()) return entries
      const { start, end } = boundsOfDate(localDate, timezone)
      const town = state()
      const dates = datesOf(town, characterId, rt.phone.clock.now(), start)
        .filter(({ arriveAt }) => arriveAt < end)
        // One that began before midnight goes on in this day.
        .map((date) => ({ ...date, arriveAt: Math.max(date.arriveAt, start), location: nameIn(town, date.placeId) }))
      return dayWithDates(entries, dates)
    },

    meetingPlaces: (roleId, { start, end }) =>
      enabled()
        ? state()
            .invitations.filter(({ actorId, metAt = 0 }) => actorId === roleId && metAt >= start && metAt < end)
            .map(({ placeId }) => nameIn(state(), placeId, roleId))
        : [],

    changes() {
      changes ??= import('./town-changes').then(
        ({ createTownChanges }) => createTownChanges(rt),
        (error) => {
          changes = undefined
          throw error
        },
      )
      return changes
    },
  }
}
