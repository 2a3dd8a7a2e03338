/*
 * Free services of the OpenStreetMap community. Their rules: the map names its source, tiles are asked for only
 * as they come into view, and a search is sent when the person asks for it, at most one a second.
 */

export const TILE_ADDRESS = 'https://tile.openstreetmap.org/{z}/{x}/{y}.png'
export const SEARCH_ADDRESS = 'https://nominatim.openstreetmap.org/search'
export const NEARBY_ADDRESS = 'https://overpass-api.de/api/interpreter'

export const MAX_TILE_ZOOM = 19
export const SEARCH_PAUSE_MS = 1000
