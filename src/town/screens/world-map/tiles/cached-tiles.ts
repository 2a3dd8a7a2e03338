/*
 * Gives a Leaflet tile layer whose images, in the native app, get their addresses from the tile
 * store; elsewhere the plain layer is returned.
 */
import { type Coords, type DoneCallback, type TileLayer, type TileLayerOptions, tileLayer } from 'leaflet'
import { phone } from '#src/ui/phone'
import { isNativeApp } from '#src/ui/web-view/platform'
import { createTileStore } from './tile-store'

/** A tile layer that works without a network where the person has been before; a browser keeps tiles by itself. */
export const cachedTileLayer = (template: string, options: TileLayerOptions): TileLayer => {
  const layer = tileLayer(template, options)
  if (!isNativeApp()) return layer
  const store = createTileStore(phone())
  // Replaces `createTile` on this one layer. The image goes back to Leaflet at once, and `done`
  // reports later whether it loaded.
  return Object.assign(layer, {
    createTile(coords: Coords, done: DoneCallback) {
      const tile = document.createElement('img')
      tile.alt = ''
      const key = `${coords.z}/${coords.x}/${coords.y}.png`
      tile.onload = () => done(undefined, tile)
      tile.onerror = () => {
        // Without this the store would hand out the same unusable address on the next try.
        store.forget(key)
        done(new Error('tile load failed'), tile)
      }
      store.find(key, layer.getTileUrl(coords)).then(
        (address) => {
          tile.src = address
        },
        () => done(new Error('tile fetch failed'), tile),
      )
      return tile
    },
  })
}
