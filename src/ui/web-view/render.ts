import { selectElement, writeClass } from '../elements'
import { phone } from '../phone'
import { isAndroid } from './platform'

declare global {
  interface Window {
    /** Set by the boot watchdog first, when the phone asks for it. */
    __vemoReducedEffects?: boolean
  }
}

/** Some Android web views draw badly; with fewer effects they hold. */
export const reducedEffectsActive = (): boolean => isAndroid() && window.__vemoReducedEffects === true

export const applyReducedEffects = (on: boolean): void => {
  window.__vemoReducedEffects = on
  writeClass(document.documentElement, 'vemo-reduced-effects', on)
  phone().events.emit('vemo-android-effects-changed')
}

/** For this start and the next ones. Fails when the phone cannot keep it; then nothing changes. */
export const switchReducedEffects = async (on: boolean): Promise<void> => {
  await phone().plugins.VemoRender.setReducedEffects({ enabled: on })
  applyReducedEffects(on)
}

export const repaintWebView = (): void => {
  if (isAndroid())
    phone()
      .plugins.VemoRender.repaint()
      .catch(() => {})
}

/** After the boot screen: it must be gone, and what lay under it drawn. */
export const refreshAndroidView = (): void => {
  if (!isAndroid()) return
  if (window.__vemoBootDone) selectElement('#vemo-boot')?.remove()
  repaintWebView()
}
