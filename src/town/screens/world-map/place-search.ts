/*
 * Asks two map services about places, one by a typed name and one by what lies around a position.
 * Both lookups send their query through one JSON helper and reshape the reply, so that `lon`
 * becomes `lng` and a short label is ready for a chip. Failures reject and are left to the caller,
 * while a reply without results gives an empty list.
 */
import { phone } from '#src/ui/phone'
import type { PlaceCategory } from '../../types'
import { NEARBY_ADDRESS, SEARCH_ADDRESS } from './map-services'

export interface Position {
  lat: number
  lng: number
}

export interface FoundPlace extends Position {
  name: string
  /** What its chip says. */
  label: string
}

export interface NearbyPlace extends FoundPlace {
  icon: string
  category: PlaceCategory
}

interface SearchResult {
  lat: string
  lon: string
  name?: string
  display_name?: string
}

interface MapNode {
  lat: number
  lon: number
  tags?: Record<string, string>
}

const MOST_NEARBY = 14

const NEARBY_KINDS: Record<string, [icon: string, category: PlaceCategory]> = {
  bar: ['🍸', 'bar'],
  pub: ['🍺', 'bar'],
  cafe: ['☕', 'cafe'],
  restaurant: ['🍜', 'restaurant'],
  fast_food: ['🍔', 'restaurant'],
}
const ANY_SHOP: [string, PlaceCategory] = ['🛍️', 'shop']

const getJson = async (address: string, query: Record<string, string>, signal?: AbortSignal): Promise<unknown> => {
  const reply = await phone().fetch(`${address}?${new URLSearchParams(query)}`, { signal })
  // An HTTP error does not make fetch reject, so without this check an error body would be read as
  // a result.
  if (!reply.ok) throw new Error(`map service ${reply.status}`)
  return reply.json()
}

/** Real places of that name, the likeliest first. */
export const findPlaces = async (text: string): Promise<FoundPlace[]> => {
  const found = await getJson(SEARCH_ADDRESS, { format: 'jsonv2', limit: '5', 'accept-language': 'zh-CN', q: text })
  if (!Array.isArray(found)) return []
  return found.map(({ lat, lon, name, display_name = '' }: SearchResult, at) => {
    // A second result "Cafe, Main Road, Town" gets the label "2 Cafe·Main Road".
    const parts = display_name.split(',').map((part) => part.trim())
    return {
      lat: Number(lat),
      lng: Number(lon),
      name: (name || display_name).split(',')[0]!.trim().slice(0, 40),
      label: `${at + 1} ${parts.slice(0, 2).join('·').slice(0, 22)}`,
    }
  })
}

/** Places to eat, to drink and to shop within 300 metres that have a name. */
export const findNearbyPlaces = async ({ lat, lng }: Position, signal: AbortSignal): Promise<NearbyPlace[]> => {
  const around = `(around:300,${lat.toFixed(5)},${lng.toFixed(5)})`
  const kinds = Object.keys(NEARBY_KINDS).join('|')
  // The anchors keep `bar` from matching longer values. It asks for 22 nodes to return at most 14,
  // because nameless ones drop out below.
  const data = `[out:json][timeout:20];(node${around}["amenity"~"^(${kinds})$"];node${around}["shop"];);out 22;`
  const { elements = [] } = (await getJson(NEARBY_ADDRESS, { data }, signal)) as { elements?: MapNode[] }
  return elements
    .flatMap(({ lat, lon, tags = {} }) => {
      const name = tags['name:zh'] || tags.name
      // A node without a listed amenity came in through its shop tag; with both tags, the amenity
      // wins.
      const [icon, category] = NEARBY_KINDS[tags.amenity ?? ''] ?? ANY_SHOP
      return name ? { lat, lng: lon, name, label: name.slice(0, 18), icon, category } : []
    })
    .slice(0, MOST_NEARBY)
}
