import { SystemBarsStyle } from '@capacitor/core'
import { isOverlayShown, onOverlaysChanged, topFullOverlay } from '#src/ui/overlays/overlays'
import { phone } from '#src/ui/phone'
import { isFloralHomeOn } from '#src/ui/stored/floral-home'
import { isAndroid } from '#src/ui/web-view/platform'
import { themeOf } from '../theme-rules'

/** Their heads are dark behind the status bar, whatever the theme; on the floral home's paper they are not. */
const DARK_HEADED = ['ov-agent-config', 'ov-ble-device', 'ov-star-map']

/** A page may wear a picture or a theme of its own. */
const isDarkBehind = (): boolean => {
  const { barInk, theme = document.body.dataset.theme } = topFullOverlay()?.dataset ?? {}
  if (barInk) return barInk === 'light'
  return (!isFloralHomeOn() && DARK_HEADED.some(isOverlayShown)) || themeOf(theme ?? '').dark === true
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
