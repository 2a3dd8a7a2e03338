/*
 * Picks light or dark signs for the status bar from the colours that lie under the top of the
 * screen. An overlay that names its own ink decides first, then the floral home, and only then is
 * the ground measured. The result is kept on the body, so the native plugin is called only when
 * the style changes.
 */
import { SystemBarsStyle } from '@capacitor/core'
import { writeAttribute } from '#src/ui/elements'
import { topFullOverlay } from '#src/ui/overlays/overlays'
import { phone } from '#src/ui/phone'
import { isFloralHomeOn } from '#src/ui/stored/floral-home'
import { pickInk, relativeLuminance } from '../../color-rules'
import { frontPlace } from '../ios-backgrounds/layers'
import type { ShownBackgrounds } from '../ios-backgrounds/shown-backgrounds'
import { themeColor } from '../theme-styles'
import { coatsOf, groundOfLayer, plainGround, underCoats } from './ground'

const BAND_HEIGHT = 48

const groundOfBand = (backgrounds: ShownBackgrounds) => {
  const page = plainGround(themeColor('--t-bg').rgb)
  const overlay = topFullOverlay()
  if (overlay) return underCoats(page, coatsOf(overlay))
  const place = frontPlace()
  // With neither an overlay nor a place in front, the theme's page colour is all there is to judge
  // by.
  if (!place) return page
  // Taken from the layer: it may still be sliding in.
  const { left, right } = place.layer.getBoundingClientRect()
  const picture = groundOfLayer(place.layer, backgrounds.of(place.kind))({ left, right, top: 0, bottom: BAND_HEIGHT })
  const bar = place.kind === 'chat' ? document.getElementById('topbar') : place.root.querySelector('.bar')
  return underCoats(picture ?? page, bar ? coatsOf(bar) : [])
}

/** Gives the iPhone's status bar signs that can be read on what lies under it. */
export const updateStatusBarStyle = (backgrounds: ShownBackgrounds): void => {
  const ink =
    topFullOverlay()?.dataset.barInk ??
    (isFloralHomeOn() ? 'dark' : pickInk(relativeLuminance(groundOfBand(backgrounds).mean)))
  // The plugin names its styles after the background: Light means dark signs on a light ground.
  const style = ink === 'dark' ? SystemBarsStyle.Light : SystemBarsStyle.Dark
  if (document.body.dataset.iosStatusBar === style) return
  writeAttribute(document.body, 'data-ios-status-bar', style)
  if (!phone().hasPlugin('SystemBars')) return
  phone()
    .plugins.SystemBars.setStyle({ style })
    .catch(() => {})
}
