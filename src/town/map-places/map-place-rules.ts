import { clamp, numberOf, oneOf, shortText } from '#src/runtime/basics/value-rules'
import type { MapPlace, PlaceCategory } from '../types'

export const PLACE_CATEGORIES: { key: PlaceCategory; icon: string; label: string }[] = [
  { key: 'bar', icon: '🍸', label: '酒吧' },
  { key: 'restaurant', icon: '🍜', label: '餐馆' },
  { key: 'cafe', icon: '☕', label: '咖啡馆' },
  { key: 'shop', icon: '🛍️', label: '商铺' },
  { key: 'park', icon: '🌳', label: '公园' },
  { key: 'hotel', icon: '🛏️', label: '住宿' },
  { key: 'other', icon: '📍', label: '地点' },
]

export const CATEGORY_KEYS = PLACE_CATEGORIES.map(({ key }) => key)

/** What people and roles say of a place. */
export type PlaceInput = Partial<Record<'name' | 'category' | 'note' | 'locationText' | 'lat' | 'lng', unknown>>

const coordinate = (value: unknown): number | null => {
  const number = numberOf(value, Number.NaN)
  return Number.isFinite(number) ? number : null
}
const latitude = (degrees: number) => clamp(degrees, -85, 85)
/** A pin that was dragged round the world lands where it belongs. */
const longitude = (degrees: number) => (degrees >= -180 && degrees < 180 ? degrees : ((degrees + 540) % 360) - 180)

export const placeName = (name: unknown): string => {
  const short = shortText(name, 80)
  if (!short) throw new Error('地点名字不能为空')
  return short
}

export const newPlace = (input: PlaceInput, id: string, now: number): MapPlace => {
  const lat = coordinate(input.lat)
  const lng = coordinate(input.lng)
  return {
    id,
    name: placeName(input.name),
    category: oneOf(input.category, CATEGORY_KEYS) ?? 'other',
    note: shortText(input.note, 300),
    locationText: shortText(input.locationText, 120),
    lat: lat === null ? null : latitude(lat),
    lng: lng === null ? null : longitude(lng),
    images: [],
    visits: [],
    createdAt: now,
    updatedAt: now,
  }
}

/** The fields that the patch changes. What it leaves out or gets wrong stays; a position moves as a whole. */
export const placeChanges = (place: MapPlace, patch: PlaceInput): Partial<MapPlace> => {
  const lat = coordinate(patch.lat)
  const lng = coordinate(patch.lng)
  return {
    name: shortText(patch.name, 80) || place.name,
    category: oneOf(patch.category, CATEGORY_KEYS) ?? place.category,
    ...(patch.note !== undefined && { note: shortText(patch.note, 300) }),
    ...(patch.locationText !== undefined && { locationText: shortText(patch.locationText, 120) }),
    ...(lat !== null && lng !== null && { lat: latitude(lat), lng: longitude(lng) }),
  }
}

/** The place that is meant by a name as people say it: the same, or one inside the other. */
export const findSpokenPlace = (places: MapPlace[], spoken: string): MapPlace | undefined => {
  const query = spoken.toLowerCase()
  const keyOf = ({ name }: MapPlace) => name.toLowerCase()
  return (
    places.find((place) => keyOf(place) === query) ??
    places.find((place) => keyOf(place).includes(query) || (keyOf(place) && query.includes(keyOf(place))))
  )
}
