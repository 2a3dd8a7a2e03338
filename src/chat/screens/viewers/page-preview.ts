import { selectElement } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { showOverlay } from '#src/ui/overlays/overlays'
import { isNativeApp } from '#src/ui/web-view/platform'
import markup from './page-preview.html?raw'
import './page-preview.css'

declare global {
  interface Window {
    androidBridge?: { addEventListener?: unknown }
  }
}

/**
 * The native bridge, files and all, hears the scripts of every frame on iPhones and in old Android web views;
 * newer ones tell frames apart, and only their bridge has listeners. A shell that drops what inner frames send
 * says so in its user agent.
 */
const frameReachesPhone = (): boolean =>
  isNativeApp() && !window.androidBridge?.addEventListener && !navigator.userAgent.includes('VemoMainFrameOnly/1')

/** Shows a page that a role has written, in a frame that reaches nothing of the app. */
export const installPagePreview = () => {
  addMarkup(markup)
  const frame = selectElement<HTMLIFrameElement>('#html-preview iframe')!
  if (frameReachesPhone()) selectElement('#html-preview > .note')!.hidden = false
  else frame.sandbox.add('allow-scripts')

  return {
    open(source: string) {
      frame.srcdoc = source
      showOverlay('html-preview', { hidden: () => frame.removeAttribute('srcdoc') })
    },
  }
}
