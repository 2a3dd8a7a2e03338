import { type Map as LeafletMap, type MapOptions, map, type TileLayer } from 'leaflet'
import { writeAttribute } from '#src/ui/elements'
import 'leaflet/dist/leaflet.css'

/** How often tiles that did not come are asked for again. */
const RETRY_MS = 15_000

/**
 * A map of the world on that element. The notice shows while pieces of the map are missing; they are asked for
 * again as soon as there is a network.
 */
export const streetMap = (
  canvas: HTMLElement,
  notice: HTMLElement,
  layer: TileLayer,
  options: MapOptions,
): LeafletMap => {
  let retry: ReturnType<typeof setTimeout> | undefined
  const draw = () => {
    clearTimeout(retry)
    retry = undefined
    if (canvas.offsetParent) layer.redraw()
  }
  layer.on('tileerror', () => {
    writeAttribute(notice, 'hidden', null)
    retry ??= setTimeout(draw, RETRY_MS)
  })
  layer.on('tileload', () => {
    if (!retry) writeAttribute(notice, 'hidden', '')
  })
  window.addEventListener('online', draw)
  // A long press: most browsers tell of it themselves, and Leaflet then keeps quiet.
  return map(canvas, { zoomControl: false, attributionControl: false, tapHold: true, ...options }).addLayer(layer)
}
