/*
 * Runs three small map services: tiles, place search and nearby shops. Each is started separately
 * through one helper, which registers its handlers as open routes. Tiles are drawn on request,
 * while searches and shops come from fixed lists; only the search keeps state, the time of its
 * last accepted request.
 */
import { NEARBY_ADDRESS, SEARCH_ADDRESS, TILE_ADDRESS } from '#src/town/screens/world-map/map-services'
import { type PracticeService, refusal, type ServiceRoutes, startPracticeService } from '../practice-service'
import { drawTile } from './draw-tile'

/**
 * Only the origin of the app's address is used; the path is matched by the routes.
 */
const start = (address: string, openRoutes: ServiceRoutes<undefined>): Promise<PracticeService<unknown>> =>
  startPracticeService({ address: new URL(address).origin, identify: (): unknown => undefined, routes: {}, openRoutes })

export const startTileService = () =>
  start(TILE_ADDRESS, {
    'GET /:id/:id/:id.png': ({ ids }) => {
      const [zoom = 0, column = 0, row = 0] = ids.map(Number)
      // At zoom 2 columns and rows run from 0 to 3. Text that is not a number fails the integer
      // test.
      const isTile = (at: number) => Number.isInteger(at) && at >= 0 && at < 2 ** zoom
      if (zoom > 19 || !isTile(column) || !isTile(row)) throw refusal(404, 'NOT_FOUND', '没有这块地图')
      return new Response(drawTile(column, row), { headers: { 'content-type': 'image/svg+xml' } })
    },
  })

const PLACES = [
  { name: '三里屯', lat: '39.9340', lon: '116.4534', display_name: '三里屯, 朝阳区, 北京市, 100027, 中国' },
  {
    name: '三里屯太古里',
    lat: '39.9365',
    lon: '116.4547',
    display_name: '三里屯太古里, 三里屯路, 朝阳区, 北京市, 中国',
  },
  { name: '外滩', lat: '31.2400', lon: '121.4900', display_name: '外滩, 黄浦区, 上海市, 200002, 中国' },
  { name: '西湖', lat: '30.2460', lon: '120.1400', display_name: '西湖, 西湖区, 杭州市, 浙江省, 中国' },
]

/** Like the real one it knows nothing of half-typed words and refuses more than one search a second. */
export const startPlaceSearch = (now: () => number = Date.now) => {
  let lastAt = 0
  return start(SEARCH_ADDRESS, {
    'GET /search': ({ query }) => {
      // A refused search does not restart the wait, but one that passes here counts even if its
      // format is then rejected.
      if (now() - lastAt < 950) throw refusal(429, 'TOO_MANY', '一秒只能搜一次')
      lastAt = now()
      if (query.get('format') !== 'jsonv2') throw refusal(400, 'BAD_REQUEST', '练习服务器只会 jsonv2')
      const asked = query.get('q') ?? ''
      // The test for an empty query is needed because every name includes the empty string.
      return PLACES.filter(({ name }) => asked && name.includes(asked)).slice(0, Number(query.get('limit') ?? 10))
    },
  })
}

const SHOPS: Record<string, string>[] = [
  { amenity: 'cafe', name: 'Corner Café', 'name:zh': '转角咖啡' },
  { amenity: 'bar', name: 'Blue' },
  { amenity: 'restaurant', name: '老周面馆' },
  { amenity: 'cafe' },
  { shop: 'books', name: '夜航书店' },
  { shop: 'florist', name: '小满花店' },
]

/**
 * The group repeats for each node filter, so the captured coordinates are those of the last one.
 */
const QUERY = /^\[out:json\]\[timeout:\d+\];\((?:node\(around:300,(-?[\d.]+),(-?[\d.]+)\)\[[^\]]+\];)+\);out \d+;$/

export const startNearbyPlaces = () =>
  start(NEARBY_ADDRESS, {
    'GET /api/interpreter': ({ query }) => {
      const [, lat, lon] = QUERY.exec(query.get('data') ?? '') ?? []
      if (!lat || !lon) throw refusal(400, 'BAD_REQUEST', 'parse error')
      // Places lie on a circle of 1/800 degree, at most about 139 metres from the centre and so
      // inside the 300 asked for.
      const place = (tags: object, at: number) => ({
        type: 'node',
        id: at,
        lat: Number(lat) + Math.sin(at * 2) / 800,
        lon: Number(lon) + Math.cos(at * 2) / 800,
        tags,
      })
      return { elements: SHOPS.map(place) }
    },
  })
