import { SystemBarsStyle } from '@capacitor/core'
import { isOverlayShown, onOverlaysChanged } from '../../ui/overlays'
import { phone } from '../../ui/phone'
import { themeOf } from '../theme-rules'

/** Their heads are dark behind the status bar, whatever the theme. */
const DARK_HEADED = ['ov-agent-config', 'ov-ble-device', 'ov-star-map']

/** Gives the status bar signs that can be read on what lies behind them. */
export const applyAndroidBarStyle = (): void => {
  if (phone().platform !== 'android' || !phone().hasPlugin('SystemBars')) return
  const isDark = DARK_HEADED.some(isOverlayShown) || themeOf(document.body.dataset.theme ?? '').dark
  phone()
    .plugins.SystemBars.setStyle({ style: isDark ? SystemBarsStyle.Dark : SystemBarsStyle.Light })
    .catch(() => {})
}

export const startAndroidBars = (): void => {
  let darkHeaded = false
  onOverlaysChanged(() => {
    if (darkHeaded === DARK_HEADED.some(isOverlayShown)) return
    darkHeaded = !darkHeaded
    applyAndroidBarStyle()
  })
}
