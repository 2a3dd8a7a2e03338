import { deepClone } from '#src/runtime/basics/clone-rules'
import { saveOrUndo } from '#src/runtime/basics/save-or-undo'
import { toldUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { MapPlace, MapPlaceVisit } from '../types'
import { newPlace, type PlaceInput, placeChanges } from './map-place-rules'

/** Puts another list in place of the stored one, and the old one back when it cannot be saved. */
export const storePlaces = async (rt: Runtime, places: MapPlace[]): Promise<void> => {
  const db = rt.records.db()
  const before = db.mapPlaces
  db.mapPlaces = places
  await saveOrUndo(rt.records.persistDb(), () => {
    if (db.mapPlaces === places) db.mapPlaces = before
  })
}

/** The changed place, for whoever asked. */
export const storeChange = async (
  rt: Runtime,
  place: MapPlace,
  changes: Partial<MapPlace>,
  places = rt.records.db().mapPlaces,
): Promise<MapPlace> => {
  const changed = { ...place, ...changes, updatedAt: rt.phone.clock.now() }
  await storePlaces(
    rt,
    places.map((one) => (one === place ? changed : one)),
  )
  return deepClone(changed)
}

/** The user without a role's id. */
export const visitBy = (rt: Runtime, who: string, note = '', roleId?: string): MapPlaceVisit => ({
  who,
  whoName: roleId
    ? rt.roles.findRole(roleId)?.character.name.trim() || 'TA'
    : toldUserName(rt.records.settings().character.userName) || '用户',
  note,
  at: rt.phone.clock.now(),
})

/** The real places that matter to the user and the roles. */
export const createMapPlaceMembers = (rt: Runtime) => {
  const requirePlace = (id: string): MapPlace => {
    const place = rt.records.db().mapPlaces.find((one) => one.id === String(id))
    if (!place) throw new Error('地点不存在')
    return place
  }

  return {
    listMapPlaces: (): MapPlace[] => deepClone(rt.records.db().mapPlaces),

    async addMapPlace(input: PlaceInput): Promise<MapPlace> {
      const place = newPlace(input, rt.newId(), rt.phone.clock.now())
      await storePlaces(rt, [...rt.records.db().mapPlaces, place])
      return deepClone(place)
    },

    async updateMapPlace(id: string, patch: PlaceInput): Promise<MapPlace> {
      const place = requirePlace(id)
      return storeChange(rt, place, placeChanges(place, patch))
    },

    async deleteMapPlace(id: string): Promise<{ ok: true; removed: number }> {
      const places = rt.records.db().mapPlaces
      const left = places.filter((place) => place.id !== String(id))
      await storePlaces(rt, left)
      return { ok: true, removed: places.length - left.length }
    },

    /** By the user, or by the role of that id; an empty one means the active role. */
    async markMapPlaceVisit(id: string, who = 'user'): Promise<MapPlace> {
      const place = requirePlace(id)
      const roleId = who === 'user' ? undefined : who || rt.roles.activeRoleId()
      return storeChange(rt, place, { visits: [...place.visits, visitBy(rt, roleId ?? 'user', '', roleId)] })
    },

    /** Photos are kept as files, which only the phone apps have. */
    async addMapPlaceImage(id: string, dataUrl: string): Promise<MapPlace> {
      requirePlace(id)
      const path = await rt.chatMedia.storeChatMedia(dataUrl)
      if (!path || path === dataUrl) throw new Error('图片读取失败')
      const place = requirePlace(id)
      return storeChange(rt, place, { images: [...place.images, path] })
    },
  }
}
