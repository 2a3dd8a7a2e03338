import { textHash } from '#src/runtime/basics/text-rules'
import { clamp, numberOf, shortText } from '#src/runtime/basics/value-rules'
import { toldUserName } from '#src/runtime/role/user-name-rules'
import type { RoleProfile } from '#src/runtime/types'
import type { CityPersonId, CityPlace, CityState, CityUnlock } from '../types'
import {
  CITY_PLACES,
  HIDDEN_PLACE_UNLOCKS,
  HOME_POINTS,
  RESIDENCE_KINDS,
  type ResidenceKind,
} from './place-tables-rules'

export const USER_HOME = 'user-home'

export const homeOfRole = (roleId: string): string => `home:${roleId}`

/** Where the role lives: with the user, or in a home of its own. */
export const homeIdOf = ({ homes }: Pick<CityState, 'homes'>, roleId: string): string =>
  homes[roleId] ?? homeOfRole(roleId)

/** By id, else by its exact name. */
export const findCityPlace = <Place extends Pick<CityPlace, 'id' | 'name'>>(
  places: readonly Place[],
  key: unknown,
): Place | undefined => {
  const wanted = shortText(key, 100)
  return places.find(({ id }) => id === wanted) ?? places.find(({ name }) => name === wanted)
}

/** The same, where the viewer of the places means to go. */
export const requireOpenPlace = (places: readonly CityPlace[], key: unknown): CityPlace => {
  const place = findCityPlace(places, key)
  if (!place) throw new Error('找不到这个地点，请先查看地图')
  if (place.locked) throw new Error('这里尚未开放：需要与你确认的共同地点回忆，不能提前到访、邀约或记录回忆')
  return place
}

export const placeNameIn = (places: readonly Pick<CityPlace, 'id' | 'name'>[], placeId: string): string =>
  places.find(({ id }) => id === placeId)?.name ?? '旧地点'

/** The kind of the person's residence, under the name that was chosen for it. */
export const residenceOf = ({ residences }: Pick<CityState, 'residences'>, person: CityPersonId): ResidenceKind => {
  const { kind, name } = residences[person] ?? { kind: '', name: '' }
  const usual = person === 'user' ? 0 : textHash(person) % RESIDENCE_KINDS.length
  const residence = RESIDENCE_KINDS.find(({ id }) => id === kind) ?? RESIDENCE_KINDS[usual]!
  return { ...residence, name: shortText(name, 40) || residence.name }
}

/** The home of the role at that place of the roster. A very long roster builds on behind the last spot. */
export const homeSlot = (index: number): readonly [x: number, y: number] => {
  const known = HOME_POINTS[index]
  if (known) return known
  const [x, y] = HOME_POINTS[HOME_POINTS.length - 1]!
  const further = index - HOME_POINTS.length + 1
  return [clamp(x + (further % 5) * 2, 3, 97), clamp(y - Math.floor(further / 5) * 2, 3, 97)]
}

/** A hidden place opens to each role alone, and to the user with the first of them. */
export const isPlaceUnlocked = (
  { unlocks }: Pick<CityState, 'unlocks'>,
  placeId: string,
  actor: CityPersonId = 'user',
): boolean => {
  if (!HIDDEN_PLACE_UNLOCKS.some((hidden) => hidden.placeId === placeId)) return true
  return actor === 'user'
    ? Object.values(unlocks).some((opened) => placeId in opened)
    : placeId in (unlocks[actor] ?? {})
}

const residenceFields = (state: CityState, person: CityPersonId) => {
  const { id, type, icon, description } = residenceOf(state, person)
  return { icon, note: description, residence: person, residenceKind: id, residenceType: type }
}

/** "我的家" is the user's: a role would take it for its own. */
const userHomeWords = ({ homes }: CityState, roles: readonly RoleProfile[], viewer: CityPersonId): string => {
  const isShared = (viewer === 'user' ? roles.map(({ id }) => id) : [viewer]).some((id) => homes[id] === USER_HOME)
  if (isShared) return '我们的家'
  const role = roles.find(({ id }) => id === viewer)
  return role ? `${toldUserName(role.character.userName) || '用户'}的家` : '我的家'
}

/** All places, as the viewer finds them: those of the town, the homes of the roles, and those that somebody added. */
export const cityPlacesFor = (
  state: CityState,
  roles: readonly RoleProfile[],
  viewer: CityPersonId = 'user',
): CityPlace[] => {
  const builtIn = CITY_PLACES.map((place) =>
    place.id === USER_HOME
      ? {
          ...place,
          ...residenceFields(state, 'user'),
          name: `${residenceOf(state, 'user').name} · ${userHomeWords(state, roles, viewer)}`,
        }
      : { ...place, locked: !isPlaceUnlocked(state, place.id, viewer) },
  )
  const homes = roles.map(({ id, character }, index) => {
    const [x, y] = homeSlot(index)
    const kind = state.homes[id] === USER_HOME ? '旧居' : '家'
    const name = `${residenceOf(state, id).name} · ${character.name || 'TA'}的${kind}`
    return { id: homeOfRole(id), district: 'home', x, y, owner: id, ...residenceFields(state, id), name }
  })
  return [...builtIn, ...homes, ...state.places]
}

/** The places where the user and the role have memories that both hold. */
export const sharedMemoryPlaces = ({ memories }: Pick<CityState, 'memories'>, roleId: string): string[] => {
  const isShared = ({ actor, status, participants }: CityState['memories'][number]) =>
    actor === roleId && status === 'saved' && participants.includes('user') && participants.includes(roleId)
  return [...new Set(memories.filter(isShared).map(({ placeId }) => placeId))].filter(Boolean)
}

/**
 * Opens to each role the hidden places that its shared memories have earned, unless they are `closedTo` it. They stay
 * open, whatever becomes of the memories.
 */
export const applyUnlocks = (
  state: CityState,
  roles: readonly RoleProfile[],
  closedTo: (roleId: string) => boolean,
  now: number,
): CityState => {
  const changed = roles.flatMap(({ id }): [string, Record<string, CityUnlock>][] => {
    const opened = state.unlocks[id] ?? {}
    const reached = state.memories.length && sharedMemoryPlaces(state, id).length
    const earned = HIDDEN_PLACE_UNLOCKS.filter(({ placeId, count }) => reached >= count && !(placeId in opened))
    if (!earned.length || closedTo(id)) return []
    const unlock = (count: number): CityUnlock => ({ at: now, rule: 'shared-places-v1', count })
    return [[id, { ...opened, ...Object.fromEntries(earned.map(({ placeId, count }) => [placeId, unlock(count)])) }]]
  })
  return changed.length ? { ...state, unlocks: { ...state.unlocks, ...Object.fromEntries(changed) } } : state
}

export interface PlaceInput {
  name?: unknown
  note?: unknown
  x?: unknown
  y?: unknown
}

/** `places` are the user's. One name keeps one place. */
export const addCustomPlace = (
  state: CityState,
  { name: given, note, x, y }: PlaceInput,
  { id, places, owner = 'user' }: { id: string; places: readonly CityPlace[]; owner?: CityPersonId },
): CityState => {
  const name = shortText(given, 80)
  if (!name) throw new Error('请填写地点名称')
  if (findCityPlace(places, name)) return state
  const place = {
    id,
    name,
    icon: '✧',
    district: 'custom',
    owner,
    note: shortText(note, 300),
    x: clamp(numberOf(x, 50), 3, 97),
    y: clamp(numberOf(y, 70), 3, 97),
  }
  return { ...state, places: [...state.places, place] }
}
