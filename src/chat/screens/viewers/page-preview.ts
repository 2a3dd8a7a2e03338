import { selectElement } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { showOverlay } from '#src/ui/overlays/overlays'
import { isNativeApp } from '#src/ui/web-view/platform'
import markup from './page-preview.html?raw'
import { HARMLESS, loadsFromNet, UNSAFE } from './page-source-rules'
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
 * Browsers read this script as it stands, old ones too. The page may change whatever its own scripts can reach.
 */
const CLOSED = `<meta http-equiv="Content-Security-Policy" content="${POLICY}"><meta http-equiv="x-dns-prefetch-control" content="off"><base href="about:srcdoc"><script>
{
  const { apply } = Reflect
  const { replace } = String.prototype
  const { isPrototypeOf } = Object.prototype
  const { prototype } = HTMLLinkElement
  const { createElement } = Document.prototype
  Object.freeze(RegExp.prototype)
  for (const name of ['createElement', 'createElementNS']) {
    const create = Document.prototype[name]
    Document.prototype[name] = function (...names) {
      const element = apply(create, this, names)
      return apply(isPrototypeOf, prototype, [element]) ? apply(createElement, this, ['meta']) : element
    }
  }
  // Where a piece ends in half a word, the next one or the page itself could complete it.
  for (const name of ['write', 'writeln']) {
    const write = Document.prototype[name]
    Document.prototype[name] = function (...pieces) {
      apply(write, this, [apply(replace, pieces.join(''), [/(?:<l?i?n?k?|sr?c?d?o?)$/i, '$& '])])
    }
  }
  delete window.HTMLLinkElement
  delete DOMImplementation.prototype.createDocument
  delete Document.parseHTML
  delete Element.prototype.setHTML
  window.ShadowRoot && delete ShadowRoot.prototype.setHTML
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
    createHTML: (html, type, place) => (/srcdoc/i.test(place) ? null : apply(replace, html, [${UNSAFE}, '${HARMLESS}'])),
    createScript: (script, type, place) => (/^Location/.test(place) ? null : script),
    createScriptURL: (address) => address,
  })
  delete window.trustedTypes
  addEventListener('click', (event) => {
    const link = event.target instanceof Element && event.target.closest('a[href]')
    const [, script] = /^\\s*javascript:(.*)/i.exec(link && link.getAttribute('href')) || []
    if (script !== undefined) setTimeout(decodeURIComponent(script))
    if (link && !link.getAttribute('href').trim().startsWith('#')) event.preventDefault()
  }, true)
}
</script>`

/** Shows a page that a role has written, in a frame that reaches nothing of the app. */
export const installPagePreview = () => {
  addMarkup(markup)
  let frame = selectElement<HTMLIFrameElement>('#html-preview iframe')!
  const [still, offline] = document.querySelectorAll<HTMLElement>('#html-preview > .note')
  if (frameReachesPhone()) still!.hidden = false
  else frame.sandbox.add('allow-scripts')

  /** A frame that is emptied instead adds a step to the browser's history, and its back button then leaves the app. */
  const endPage = () => {
    const fresh = frame.cloneNode() as HTMLIFrameElement
    fresh.removeAttribute('srcdoc')
    frame.replaceWith(fresh)
    frame = fresh
  }

  return {
    open(source: string) {
      offline!.hidden = !loadsFromNet(source)
      frame.srcdoc = CLOSED + source.replace(UNSAFE, HARMLESS)
      showOverlay('html-preview', { hidden: endPage })
    },
  }
}
