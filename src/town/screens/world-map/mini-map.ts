/*
 * One Leaflet map with one pin is kept for the places overlay, and both are reused after they are
 * first made. `show` has to come before `pin`, which adds its marker to the map that `show` made.
 * A click or a finished drag only reports the position through `placed`; a click moves no pin by
 * itself.
 */
import { divIcon, type Map as LeafletMap, type LeafletMouseEvent, type Marker, marker, tileLayer } from 'leaflet'
import { drawOnce, selectElement } from '#src/ui/elements'
import { townIcon } from '../look/town-look'
import { MAX_TILE_ZOOM, TILE_ADDRESS } from './map-services'
import type { Position } from './place-search'
import { streetMap } from './tiles/street-map'

/** The small map of the places overlay, made when it is first shown. `placed` hears where the user put the pin. */
export const createMiniMap = (placed: (position: Position) => void) => {
  let map: LeafletMap | undefined
  let pin: Marker | undefined

  const make = (center: Position, zoom: number) => {
    const layer = tileLayer(TILE_ADDRESS, { maxZoom: MAX_TILE_ZOOM })
    const options = { center, zoom, maxZoom: MAX_TILE_ZOOM }
    const made = streetMap(selectElement('#place-mini-map')!, selectElement('#place-map-notice')!, layer, options)
    // The map can be dragged around the world more than once; `wrap` brings a longitude of 190
    // back to -170.
    return made.on('click', ({ latlng }: LeafletMouseEvent) => placed(latlng.wrap()))
  }

  return {
    show(position: Position, zoom: number) {
      map ??= make(position, zoom)
      // The overlay may only just have become visible.
      setTimeout(() => map!.invalidateSize(), 60)
      map.setView(position, zoom)
    },
    pin(position: Position) {
      // Later calls move the pin that is there, so there is never a second one.
      if (pin) return void pin.setLatLng(position)
      const drawing = document.createElement('span')
      drawing.append(drawOnce(townIcon('spot')))
      // The tip lies 20 pixels from the left and 36 from the top of the 40 by 40 box, so that
      // point, not the corner, sits on the position.
      const icon = divIcon({ className: 'wm-pin', html: drawing, iconSize: [40, 40], iconAnchor: [20, 36] })
      pin = marker(position, { icon, draggable: true, alt: '地点的位置' }).addTo(map!)
      pin.on('dragend', () => placed(pin!.getLatLng().wrap()))
    },
  }
}
