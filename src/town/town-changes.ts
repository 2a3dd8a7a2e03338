import type { ChatMessage } from '#src/agent/types'
import type { TimelineEntry, WorldState } from '#src/life/types'
import type { MemoryEntry } from '#src/relations/types'
import { saveOrUndo } from '#src/runtime/basics/save-or-undo'
import { logFailure } from '#src/runtime/log-failure'
import { createQueue } from '#src/runtime/queue'
import { isDormant } from '#src/runtime/role/role-rules'
import type { Runtime } from '#src/runtime/runtime'
import { advanceInvitations, noteMeetings, respondInvitation } from './invitation-rules'
import { busyHours } from './places/busy-hours-rules'
import { keepsFromUser } from './places/life-entry-rules'
import { placeCharactersByLife } from './places/life-placement-rules'
import { applyUnlocks, placeNameIn, requireOpenPlace } from './places/place-rules'
import { rememberScenes } from './scenes/scene-memory-rules'
import { syncScenes } from './scenes/scene-rules'
import { createSceneRunner, type SceneMembers, type SceneRunner } from './scenes/scene-runner'
import { cancelStaleEncounters, NO_PARTNER, normalizeCityState, withoutGhosts } from './state-rules'
import type { CityPersonId, CityPlace, CitySnapshot, CityState } from './types'
import { createUserMoves, type UserMoves } from './user-moves'

/** What else changes together with the town. */
export interface Beside {
  /** Go to the end of their chats. */
  messages?: ChatMessage[]
  worldSystem?: WorldState
}

export interface MutationOptions {
  beside?(state: CityState): Beside
  /** The change holds in the live records; its save is still to come. */
  applied?(): void
}

/** Everything that changes the town. The operations answer the town as it is afterwards. */
export interface TownChanges extends SceneMembers, UserMoves {
  /**
   * The only way to change the stored town. Changes run one after another, whatever becomes of each. When one cannot
   * be saved, exactly what it did is taken back.
   */
  mutate(change: (state: CityState) => CityState, options?: MutationOptions): Promise<void>
  /** The place must be open to the viewer. */
  openPlace(state: CityState, key: unknown, viewer?: CityPersonId): CityPlace
  /** The hours that are taken in the role's simulated days. */
  busyBlocks(roleId: string): TimelineEntry[]
  scenes: Pick<SceneRunner, 'kick'>
  /** Lets time pass: roles go where their day or an invitation has them. The first one opens the town for good. */
  refresh(): Promise<CitySnapshot>
  /**
   * For a chat turn: settles as soon as the town is up to date, without waiting for its save. Only the first turn of a
   * day waits until the role has one.
   */
  refreshIfStale(maxAgeMs?: number): Promise<void>
  /** The addressee's answer. */
  respond(answer: { id: string; responder: CityPersonId; accept: boolean }): Promise<CitySnapshot>

  citySetAllowDormant(on: boolean): Promise<CitySnapshot>
}

const STALE_MS = 120_000
const DAYS_DELAY_MS = 3000

/** Takes out of a list what one change put in, and puts back what it replaced. What others did since stays. */
const takeBack = <Item extends { id: string }>(before: readonly Item[], after: readonly Item[]) => {
  const old = new Map(before.map((item) => [item.id, item]))
  const put = new Set(after.filter((item) => old.get(item.id) !== item))
  return (items: readonly Item[]): Item[] =>
    items.flatMap((item) => (put.has(item) ? (old.get(item.id) ?? []) : [item]))
}

export const createTownChanges = (rt: Runtime): TownChanges => {
  const inTurn = createQueue()
  let refreshedAt = 0

  const now = () => rt.phone.clock.now()
  const roles = () => rt.records.settings().profiles
  const livesDays = () => rt.records.settings().worldSystem.enabled

  /** On Android dormant roles take part only if the user lets them. */
  const isAway = ({ allowDormant }: CityState, roleId: string) =>
    rt.phone.platform === 'android' && !allowDormant && isDormant(rt.roles.findRole(roleId))

  /** What follows by itself from how things stand. */
  const settled = (state: CityState): CityState => {
    const present = roles().flatMap(({ id }) => (isAway(state, id) ? [] : [id]))
    const unlocked = applyUnlocks(state, roles(), rt.roles.isWithMinor, now())
    return syncScenes(noteMeetings(unlocked, now()), { people: ['user', ...present], newId: rt.newId, now: now() })
  }

  const placeName = (placeId: string, roleId: string) => placeNameIn(rt.town.placesFor(roleId), placeId)

  /** Puts the changed town into the live records; the answer takes it back. */
  const put = (
    changed: CityState,
    { messages = [], worldSystem }: Beside,
    memoryEntries: MemoryEntry[],
  ): (() => void) => {
    const db = rt.records.db()
    const oldMemories = takeBack(db.memoryEntries, memoryEntries)
    const { iosCity: stored, worldSystem: world } = db
    const { partner, unlocks } = normalizeCityState(stored)
    // What is only hidden for now stays stored.
    const after = {
      ...changed,
      partner: changed.partner === NO_PARTNER ? partner : changed.partner,
      unlocks: { ...unlocks, ...changed.unlocks },
    }
    const oldDays = worldSystem && takeBack(world.timelines, worldSystem.timelines)
    const posted = new Set(messages.map(({ id }) => id))
    db.iosCity = after
    db.memoryEntries = memoryEntries
    if (worldSystem) db.worldSystem = worldSystem
    if (messages.length) rt.messages.append(...messages)
    return () => {
      if (rt.records.db() !== db) return
      if (db.iosCity === after) db.iosCity = stored
      db.memoryEntries = oldMemories(db.memoryEntries)
      if (oldDays) db.worldSystem = { ...db.worldSystem, timelines: oldDays(db.worldSystem.timelines) }
      if (posted.size) rt.messages.remove(({ id }) => posted.has(id))
    }
  }

  const mutate: TownChanges['mutate'] = (change, { beside, applied } = {}) =>
    inTurn('town', async () => {
      const before = rt.town.state()
      const { state: after, entries } = rememberScenes(
        settled(change(settled(before))),
        before,
        rt.records.db().memoryEntries,
        { newId: rt.newId, now: now(), placeName },
      )
      const along = beside?.(after) ?? {}
      const isChanged = after !== before || along.messages?.length || along.worldSystem
      const undo = isChanged && put(after, along, entries)
      applied?.()
      if (undo) await saveOrUndo(rt.records.persistDb(), undo)
      rt.phone.events.emit('vemo-city-changed')
      if (after.positions !== before.positions) scenes.kick()
    })

  const changeTown = async (change: (state: CityState) => CityState): Promise<CitySnapshot> => {
    await mutate(change)
    return rt.town.getCityMap()
  }

  const openPlace: TownChanges['openPlace'] = (state, key, viewer) =>
    requireOpenPlace(rt.town.placesFor(viewer, state), key)

  const busyBlocks = (roleId: string) => {
    const role = livesDays() && rt.roles.findRole(roleId)
    return role ? busyHours(rt.records.db().worldSystem, role, rt.records.settings().worldSystem, now()) : []
  }

  const busyForUser = (roleId: string) => busyBlocks(roleId).filter(keepsFromUser)

  const scenes = createSceneRunner(rt, { change: changeTown, busyBlocks })

  /** Brings the days of all roles or of that one up to date. One whose hours make no day must not stop the town. */
  const liveDays = (characterId?: string) =>
    new Promise<void>((applied) => {
      const run = () => rt.worldDays.runWorldSchedule({ forceToday: true, notify: false, characterId, applied })
      void logFailure('[town-life]', run).then(applied)
    })

  const letTimePass = async (applied?: () => void): Promise<void> => {
    await mutate(
      (state) => {
        const places = rt.town.placesFor('user', state)
        const people = ['user', ...roles().map(({ id }) => id)]
        const advanced = advanceInvitations(cancelStaleEncounters(withoutGhosts(state, people, now()), now()), {
          places,
          busyForActor: busyForUser,
          canAdvance: (roleId) => !isAway(state, roleId),
          now: now(),
        })
        return placeCharactersByLife(advanced, {
          roles: roles(),
          timelines: livesDays() ? rt.records.db().worldSystem.timelines : [],
          isAway: ({ id }) => isAway(state, id),
          now: now(),
        })
      },
      { applied },
    )
    refreshedAt = now()
    scenes.kick()
  }

  const catchUp = async (): Promise<void> => {
    await liveDays()
    await letTimePass()
  }

  const refresh: TownChanges['refresh'] = async () => {
    if (!rt.town.state().enabled) await mutate((state) => ({ ...state, enabled: true }))
    await catchUp()
    return rt.town.getCityMap()
  }

  const respond: TownChanges['respond'] = async ({ id, responder, accept }) => {
    await liveDays()
    await mutate((state) => {
      const invitation = state.invitations.find((one) => one.id === id)
      if (!invitation) throw new Error('邀请不存在')
      const { actorId, placeId } = invitation
      rt.roles.requireRole(actorId)
      if (accept) openPlace(state, placeId, actorId)
      const places = rt.town.placesFor('user', state)
      return respondInvitation(state, { id, responder, accept, places, busy: busyForUser(actorId), now: now() })
    })
    // The answer holds, whatever becomes of the rest.
    await logFailure('[town]', () => letTimePass())
    return rt.town.getCityMap()
  }

  return {
    mutate,
    openPlace,
    busyBlocks,
    refresh,
    respond,
    scenes,
    ...scenes.members,
    ...createUserMoves(rt, { changeTown, openPlace, respond }),

    async refreshIfStale(maxAgeMs = STALE_MS) {
      const activeId = rt.roles.activeRoleId()
      const isNewDay = livesDays() && !rt.worldDays.timelineOf() && !isAway(rt.town.state(), activeId)
      if (!isNewDay && Math.abs(now() - refreshedAt) < maxAgeMs) return
      if (isNewDay) await liveDays(activeId)
      await new Promise<void>((resolve, reject) => letTimePass(resolve).catch(reject))
      // Making days takes its time. What is new in them can wait until the role has been asked.
      rt.phone.clock.after(DAYS_DELAY_MS, () => logFailure('[town]', catchUp))
    },

    async citySetAllowDormant(on) {
      scenes.stop()
      const town = await changeTown((state) => {
        if (state.allowDormant === on) return state
        const next = { ...state, allowDormant: on === true }
        const isAwayNow = ({ id }: { id: string }) => isAway(next, id)
        return placeCharactersByLife(next, { roles: roles(), timelines: [], isAway: isAwayNow, now: now() })
      })
      scenes.kick()
      return town
    },
  }
}
