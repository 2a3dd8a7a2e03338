/*
 * Builds the world map page and returns the function that opens it. The markup and the places
 * overlay are prepared at once, while the Leaflet map is created on the first opening and reused
 * afterwards. The places button hands the map's centre to the overlay, and a long press hands over
 * the pressed spot.
 */
import type { Map as LeafletMap, LeafletMouseEvent } from 'leaflet'
import { nextFrame, selectElement } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { hidePlaces, showOverlay } from '#src/ui/overlays/overlays'
import { addTownIcons } from '../look/town-look'
import { MAX_TILE_ZOOM, TILE_ADDRESS } from './map-services'
import { createPlacesOverlay } from './places-overlay'
import { cachedTileLayer } from './tiles/cached-tiles'
import { streetMap } from './tiles/street-map'
import markup from './world-map.html?raw'
import './world-map.css'

const ID = 'world-map-page'

const createWorldMap = (): LeafletMap => {
  const layer = cachedTileLayer(TILE_ADDRESS, { maxZoom: MAX_TILE_ZOOM, keepBuffer: 3 })
  return streetMap(selectElement('#world-map-canvas')!, selectElement('#world-map-notice')!, layer, {
    center: [35, 105],
    zoom: 4,
    minZoom: 2,
    maxZoom: MAX_TILE_ZOOM,
    worldCopyJump: true,
  })
}

export const createWorldMapPage = (): (() => Promise<void>) => {
  addTownIcons()
  addMarkup(markup)
  const openPlacesOverlay = createPlacesOverlay()
  let worldMap: LeafletMap | undefined

  selectElement('#world-map-places')!.addEventListener('click', () => openPlacesOverlay(worldMap?.getCenter()))
  selectElement('#world-map-closer')!.addEventListener('click', () => worldMap?.zoomIn(1))
  selectElement('#world-map-wider')!.addEventListener('click', () => worldMap?.zoomOut(1))

  return async () => {
    hidePlaces()
    showOverlay(ID, { isPlace: true })
    // Leaflet measures its container, so the page needs a frame to be laid out first.
    await nextFrame()
    // On later openings the container may have changed size, so Leaflet measures it again.
    if (worldMap) return void worldMap.invalidateSize()
    worldMap = createWorldMap()
    // A long press on a phone.
    worldMap.on('contextmenu', ({ latlng }: LeafletMouseEvent) => openPlacesOverlay(latlng.wrap()))
  }
}
