import { SystemBarsStyle } from '@capacitor/core'
import { isOverlayShown, onOverlaysChanged, topFullOverlay } from '#src/ui/overlays/overlays'
import { phone } from '#src/ui/phone'
import { isFloralHomeOn } from '#src/ui/stored/floral-home'
import { isAndroid } from '#src/ui/web-view/platform'
import { themeOf } from '../theme-rules'

/** A page may wear a picture or a theme of its own. */
const isDarkBehind = (): boolean => {
  const { barInk, theme = document.body.dataset.theme } = topFullOverlay()?.dataset ?? {}
  if (barInk) return barInk === 'light'
  // The star map is a night sky in every theme, and a chart on paper in the floral home.
  return (!isFloralHomeOn() && isOverlayShown('ov-star-map')) || themeOf(theme ?? '').dark === true
}

let toldDark = false

/** Gives the status bar signs that can be read on what lies behind them. */
export const applyAndroidBarStyle = (): void => {
  if (!isAndroid() || !phone().hasPlugin('SystemBars')) return
  toldDark = isDarkBehind()
  phone()
    .plugins.SystemBars.setStyle({ style: toldDark ? SystemBarsStyle.Dark : SystemBarsStyle.Light })
    .catch(() => {})
}

export const startAndroidBars = (): void =>
  onOverlaysChanged(() => {
    if (toldDark !== isDarkBehind()) applyAndroidBarStyle()
  })
