import { CRS, divIcon, imageOverlay, type LatLngBoundsLiteral, type Marker, map, marker } from 'leaflet'
import { html, nothing, render } from 'lit-html'
import { writeClass, writeStyle } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import type { CityPlace } from '../../types'
import { faceOf, placeIcon, sign } from '../sheets/parts'
import { type Point, peopleAt, type Town, viewedRole } from '../sheets/town'
import { giveRoom, type Sign } from './sign-room'
import 'leaflet/dist/leaflet.css'

const SQUARE: LatLngBoundsLiteral = [
  [0, 0],
  [1000, 1000],
]
/** Above it every place has its sign. */
const CLOSE_ZOOM = -0.5
const MAJOR_PLACE_IDS = ['cafe', 'office', 'bar', 'park', 'user-home', 'lighthouse', 'observatory', 'wheel', 'books']

/** Leaflet counts upwards, the town's picture downwards. */
const toMap = ({ x, y }: Point): [number, number] => [1000 - 10 * y, 10 * x]

const likesStillness = () => matchMedia('(prefers-reduced-motion: reduce)').matches

interface PlaceSign extends Sign {
  marker: Marker
  /** What Leaflet places; it holds the button. */
  host: HTMLElement
}

interface Presses {
  /** Somewhere beside the signs. */
  map(): void
  place(placeId: string): void
}

/** The picture of the town on that element, with a sign for each place. */
export const createMapView = (screen: HTMLElement, canvas: HTMLElement, pressed: Presses) => {
  const view = map(canvas, {
    crs: CRS.Simple,
    zoomControl: false,
    attributionControl: false,
    zoomAnimation: false,
    bounceAtZoomLimits: false,
    inertia: !likesStillness(),
    minZoom: -2,
    maxZoom: 1.5,
    zoomSnap: 0.1,
    zoomDelta: 0.4,
    maxBounds: SQUARE,
    maxBoundsViscosity: 1,
  })
  imageOverlay('town/town.jpg', SQUARE, { className: 'ct-picture' }).addTo(view)
  const signs = new Map<string, PlaceSign>()

  /** Signs that would lie over one another make room. */
  const arrange = () => {
    const isWide = view.getZoom() <= CLOSE_ZOOM
    writeClass(screen, 'ct-wide', isWide)
    writeClass(screen, 'ct-close', !isWide)
    const shown = [...signs.values()].filter(({ isMajor }) => isMajor || !isWide)
    for (const [{ host }, { shows, shift }] of giveRoom(shown, 1000 * 2 ** view.getZoom())) {
      writeClass(host, 'ct-bare', shows === 'drawing')
      writeClass(host, 'ct-away', shows === 'none')
      writeStyle(host, '--shift', `${shift}px`)
    }
  }

  const addSign = ({ id, ...place }: CityPlace): PlaceSign => {
    const host = document.createElement('div')
    const icon = divIcon({ className: 'ct-point', html: host, iconSize: [1, 1], iconAnchor: [0, 0] })
    const made = marker(toMap(place), { icon, keyboard: false })
      .on('click', () => pressed.place(id))
      .addTo(view)
    const added = {
      marker: made,
      host,
      x: place.x,
      y: place.y,
      name: '',
      weight: 0,
      isMajor: false,
      isLoved: false,
      faces: 0,
    }
    signs.set(id, added)
    return added
  }

  const signHtml = (town: Town, place: CityPlace, { isMajor, isLoved }: Sign, people: { id: string }[]) => {
    const { name, locked } = place
    const classes = ['ct-marker', isMajor ? 'ct-major' : 'ct-minor', locked && 'ct-locked', people.length && 'ct-lit']
    return html`
      <button class=${classes.filter(Boolean).join(' ')} aria-label=${locked ? `${name}，尚未开放` : name}>
        ${
          people.length
            ? html`
                <span class="ct-people">
                  ${people.slice(0, 3).map(({ id }) => faceOf(town, id))}
                  ${people.length > 3 ? html`<span class="avatar ct-others">+${people.length - 3}</span>` : nothing}
                </span>
              `
            : nothing
        }
        <span class="ct-sign">
          ${placeIcon(place)}<span class="ct-name">${name}</span>
          ${isLoved ? html`<span class="ct-loved">${sign('♥', icon('heart'))}</span>` : nothing}
        </span>
      </button>
    `
  }

  /** The sign of the nearest building in reach. */
  const signUnder = ({ clientX, clientY }: MouseEvent): HTMLElement | undefined => {
    const reached = [...signs.values()].flatMap(({ host }) => {
      const button = host.firstElementChild as HTMLElement
      const { left, right, top, bottom } = button.getBoundingClientRect()
      if (clientX < left || clientX >= right || clientY < top || clientY >= bottom) return []
      const point = host.getBoundingClientRect()
      return { button, away: Math.hypot(clientX - point.left, clientY - point.top) }
    })
    return reached.sort((a, b) => a.away - b.away)[0]?.button
  }

  // Not "zoomend", which a pinch to the very end does not bring.
  view.on('zoom', arrange)
  view.on('click', ({ originalEvent }) => {
    const sign = signUnder(originalEvent)
    if (sign) sign.click()
    else pressed.map()
  })

  return {
    draw(town: Town) {
      const { places, memories } = town.snapshot
      const loved = new Set(memories.filter(({ status }) => status === 'saved').map(({ placeId }) => placeId))
      const gone = new Set(signs.keys())
      for (const place of places) {
        gone.delete(place.id)
        const people = peopleAt(town, place.id)
        const isLoved = loved.has(place.id)
        const isHome = place.owner === viewedRole(town) && place.residence !== undefined
        const isMajor = MAJOR_PLACE_IDS.includes(place.id) || people.length > 0 || isLoved || isHome
        const above = people.length ? 500 : isLoved ? 200 : 0
        const known = signs.get(place.id) ?? addSign(place)
        if (known.x !== place.x || known.y !== place.y) known.marker.setLatLng(toMap(place))
        if (known.marker.options.zIndexOffset !== above) known.marker.setZIndexOffset(above)
        const placed = Object.assign(known, {
          x: place.x,
          y: place.y,
          name: place.name,
          weight: above + (isHome ? 100 : isMajor ? 50 : 0),
          isMajor,
          isLoved,
          faces: people.length,
        })
        render(signHtml(town, place, placed, people), placed.host)
      }
      for (const id of gone) {
        signs.get(id)!.marker.remove()
        signs.delete(id)
      }
      arrange()
    },
    /** Without a sheet nothing lies beyond the picture. Under one, places at its edge still come into sight. */
    keepInSight(isUnderSheet: boolean) {
      const beyond = isUnderSheet ? 600 : 0
      view.setMaxBounds([
        [-beyond, 0],
        [1000 + beyond, 1000],
      ])
    },
    show(point: Point, zoom: number, animate = false) {
      view.stop()
      view.invalidateSize({ pan: false })
      view.setView(toMap(point), zoom, { animate: animate && !likesStillness() })
    },
    bringToMiddle(point: Point) {
      view.panTo(toMap(point), { animate: !likesStillness() })
    },
    overview() {
      view.fitBounds(SQUARE, { padding: [15, 80] })
    },
    zoomIn: () => view.zoomIn(),
    zoomOut: () => view.zoomOut(),
    center(): Point {
      const { lat, lng } = view.getCenter()
      return { x: lng / 10, y: (1000 - lat) / 10 }
    },
  }
}

export type MapView = ReturnType<typeof createMapView>
