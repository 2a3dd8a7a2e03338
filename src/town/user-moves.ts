import { shortText } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { addInvitation } from './invitation-rules'
import { addCustomPlace, homeIdOf, homeOfRole, type PlaceInput, USER_HOME } from './places/place-rules'
import { RESIDENCE_KINDS } from './places/place-tables-rules'
import { addCityMemory, recordVisit } from './places/visit-rules'
import { cancelStaleEncounters, withoutPosition } from './state-rules'
import type { TownChanges } from './town-changes'
import type { CityMemory, CityPersonId, CitySnapshot, CityState } from './types'

interface MemoryPatch {
  delete?: boolean
  status?: CityMemory['status']
  title?: string
  content?: string
}

/** What the user does in the town. Each move answers the town as it is afterwards. */
export interface UserMoves {
  cityCheckin(place: string, visibility?: 'public' | 'private'): Promise<CitySnapshot>
  cityLeave(): Promise<CitySnapshot>
  citySaveMemory(memory: {
    placeId: string
    actor?: CityPersonId
    title: string
    content: string
    shared?: boolean
  }): Promise<CitySnapshot>
  cityEditMemory(id: string, patch: MemoryPatch): Promise<CitySnapshot>
  cityInvite(invitation: { actorId: string; placeId: string; note?: string }): Promise<CitySnapshot>
  cityRespondInvitation(id: string, accept: boolean): Promise<CitySnapshot>
  cityCancelInvitation(id: string): Promise<CitySnapshot>
  citySetResidence(person: CityPersonId, residence: { kind: string; name?: string }): Promise<CitySnapshot>
  /** A name that is taken changes nothing. */
  cityAddPlace(place: PlaceInput): Promise<CitySnapshot>
  citySetHome(roleId: string, atUserHome: boolean): Promise<CitySnapshot>
}

interface Means extends Pick<TownChanges, 'openPlace' | 'respond'> {
  changeTown(change: (state: CityState) => CityState): Promise<CitySnapshot>
}

export const createUserMoves = (rt: Runtime, { changeTown, openPlace, respond }: Means): UserMoves => {
  const now = () => rt.phone.clock.now()

  const requireActor = (actor: CityPersonId = ''): CityPersonId =>
    actor === 'user' ? actor : rt.roles.requireRole(actor).id

  const requireRoleActor = (actor?: CityPersonId): string => {
    const roleId = requireActor(actor)
    if (roleId === 'user') throw new Error('请选择角色')
    return roleId
  }

  return {
    cityCheckin: (place, visibility = 'private') =>
      changeTown((state) => {
        const { id: placeId } = openPlace(state, place)
        const visit = { actor: 'user', placeId, at: now(), key: rt.newId(), visibility }
        return cancelStaleEncounters(recordVisit(state, visit), now())
      }),

    cityLeave: () => changeTown((state) => cancelStaleEncounters(withoutPosition(state, 'user'), now())),

    citySaveMemory: ({ placeId, actor, title, content, shared }) =>
      changeTown((state) => {
        const author = shared ? requireActor(actor) : 'user'
        const place = openPlace(state, placeId, author)
        if (shared && author === 'user') throw new Error('请选择与你共同经历的角色')
        const input = { id: rt.newId(), placeId: place.id, actor: author, title, content, shared, at: now() }
        const next = addCityMemory(state, input)
        // What the user writes needs no further word of the user.
        const memories = next.memories.map((one) => (one.id === input.id ? { ...one, status: 'saved' as const } : one))
        return next === state ? state : { ...next, memories }
      }),

    cityEditMemory: (id, { delete: isDeleted, status, title, content }) =>
      changeTown((state) => {
        const memory = state.memories.find((one) => one.id === id)
        if (!memory) throw new Error('回忆不存在')
        if (isDeleted) return { ...state, memories: state.memories.filter((one) => one !== memory) }
        const next = { ...memory }
        if (memory.status === 'pending' && (status === 'saved' || status === 'rejected')) next.status = status
        if (title !== undefined) next.title = shortText(title, 80)
        if (content !== undefined) next.content = shortText(content, 2000)
        if (!next.title) throw new Error('标题不能为空')
        if (!next.content) throw new Error('回忆内容不能为空')
        return { ...state, memories: state.memories.map((one) => (one === memory ? next : one)) }
      }),

    cityInvite: ({ actorId: actor, placeId, note }) =>
      changeTown((state) => {
        const actorId = requireRoleActor(actor)
        const id = rt.newId()
        const place = openPlace(state, placeId, actorId)
        return addInvitation(state, { id, key: id, actorId, sender: 'user', placeId: place.id, note, now: now() })
      }),

    cityRespondInvitation: (id, accept) => respond({ id, responder: 'user', accept: accept === true }),

    cityCancelInvitation: (id) =>
      changeTown((state) => {
        const invitation = state.invitations.find((one) => one.id === id)
        if (!invitation) throw new Error('邀请不存在')
        const { status, actorId, placeId } = invitation
        if (!['pending', 'accepted', 'arrived'].includes(status)) throw new Error('邀请已经结束')
        const invitations = state.invitations.map((one) =>
          one === invitation ? { ...one, status: 'cancelled' as const } : one,
        )
        const position = state.positions[actorId]
        // The role may sit with the user somewhere else, by another invitation.
        const isThere = status === 'arrived' && position?.source === 'invitation' && position.placeId === placeId
        return { ...(isThere ? withoutPosition(state, actorId) : state), invitations }
      }),

    citySetResidence: (person, { kind, name }) =>
      changeTown((state) => {
        const owner = requireActor(person)
        if (!RESIDENCE_KINDS.some(({ id }) => id === kind)) throw new Error('请选择住宅类型')
        const residence = { kind, name: shortText(name, 40) }
        const before = state.residences[owner]
        if (before?.kind === residence.kind && before.name === residence.name) return state
        return { ...state, residences: { ...state.residences, [owner]: residence } }
      }),

    cityAddPlace: (place) =>
      changeTown((state) => addCustomPlace(state, place, { id: rt.newId(), places: rt.town.placesFor('user', state) })),

    citySetHome: (role, atUserHome) =>
      changeTown((state) => {
        const roleId = requireRoleActor(role)
        const placeId = atUserHome ? USER_HOME : homeOfRole(roleId)
        const home = homeIdOf(state, roleId)
        if (home === placeId) return state
        const position = state.positions[roleId]
        const isAtHome = position?.placeId === home
        const positions = isAtHome ? { ...state.positions, [roleId]: { ...position, placeId } } : state.positions
        return { ...state, homes: { ...state.homes, [roleId]: placeId }, positions }
      }),
  }
}
