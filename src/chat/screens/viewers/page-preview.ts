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

const POLICY =
  "default-src 'none'; script-src 'unsafe-inline' 'unsafe-eval'; style-src 'unsafe-inline'; img-src data: blob:; media-src data: blob:; font-src data:; form-action 'none'; require-trusted-types-for 'script'"

/**
 * A stranger may have had the page written to hear what was said in the chat, so it is to reach nobody. That no frame
 * goes elsewhere stands in `index.html`; without a base, `#` links would try to, and a link that does leaves an error in
 * the place of the page. WebRTC heeds no policy, and each inner frame has its own: none may hold a script.
 * The frame has no storage either, and a game that asks for its best score would end there: it gets one that forgets.
 * Browsers read this script as it stands, old ones too.
 */
const CLOSED = `<meta http-equiv="Content-Security-Policy" content="${POLICY}"><base href="about:srcdoc"><script>
  delete window.RTCPeerConnection
  delete window.webkitRTCPeerConnection
  delete window.XSLTProcessor
  for (const name of ['localStorage', 'sessionStorage']) {
    const kept = new Map()
    const value = {
      getItem: (key) => (kept.has(key) ? kept.get(key) : null),
      setItem: (key, text) => void kept.set(key, String(text)),
      removeItem: (key) => void kept.delete(key),
      clear: () => kept.clear(),
    }
    Object.defineProperty(window, name, { value })
  }
  window.trustedTypes && trustedTypes.createPolicy('default', {
    createHTML: (html, type, place) => (/srcdoc/i.test(place) ? null : html.replace(/srcdoc/gi, '')),
    createScript: (script, type, place) => (/^Location/.test(place) ? null : script),
    createScriptURL: (address) => address,
  })
  addEventListener('click', (event) => {
    const link = event.target instanceof Element && event.target.closest('a[href]')
    const [, script] = /^\\s*javascript:(.*)/i.exec(link && link.getAttribute('href')) || []
    if (script !== undefined) setTimeout(decodeURIComponent(script))
    if (link && !link.getAttribute('href').trim().startsWith('#')) event.preventDefault()
  }, true)
</script>`

/** Shows a page that a role has written, in a frame that reaches nothing of the app. */
export const installPagePreview = () => {
  addMarkup(markup)
  const frame = selectElement<HTMLIFrameElement>('#html-preview iframe')!
  if (frameReachesPhone()) selectElement('#html-preview > .note')!.hidden = false
  else frame.sandbox.add('allow-scripts')

  return {
    open(source: string) {
      frame.srcdoc = CLOSED + source.replace(/srcdoc/gi, '')
      showOverlay('html-preview', { hidden: () => frame.removeAttribute('srcdoc') })
    },
  }
}
