import { tellOfFullFields } from '../controls/full-fields'
import { startWriting } from '../controls/writing'
import { writeClass } from '../elements'
import { startAppHeight } from './app-height'
import { loadScriptsAgain } from './load-again'
import { fillOldWebView } from './old-web-view'
import { isAndroid, isIos } from './platform'
import { applyReducedEffects } from './render'
import { installRenderCells } from './render-cells'
import { recordRenderEvent } from './render-events'
import { showRenderNotice } from './render-notice'
import { startTextSize } from './text-size'

/** Errors after the boot screen; before, its watchdog shows them. */
const reportScriptError = (error: unknown): void => {
  if (!window.__vemoBootDone) return
  recordRenderEvent('script_error', (error as Error | undefined)?.name)
  showRenderNotice()
}

const startAndroidRender = (): void => {
  applyReducedEffects(!!window.__vemoReducedEffects || navigator.userAgent.includes('VemoReducedEffects/1'))
  window.addEventListener('error', ({ error }) => {
    if (error) reportScriptError(error)
  })
  window.addEventListener('unhandledrejection', ({ reason }) => reportScriptError(reason))
  document.addEventListener('click', () => recordRenderEvent('interaction'), true)
  document.addEventListener('visibilitychange', () => recordRenderEvent(document.hidden ? 'background' : 'foreground'))
  installRenderCells()
}

/** Lets one page behave well in the Android web view, the iOS web view and a browser. */
export const startWebView = (): void => {
  fillOldWebView()
  loadScriptsAgain()
  writeClass(document.body, 'vemo-android', isAndroid())
  writeClass(document.body, 'vemo-ios', isIos())
  if (isAndroid()) startAndroidRender()
  startTextSize()
  startAppHeight()
  startWriting()
  tellOfFullFields()
}
