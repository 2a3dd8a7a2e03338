import { render, type TemplateResult } from 'lit-html'
import { hideOverlay, showOverlay } from './overlays'

const LEAVING_MS = 400

let made = 0

/**
 * A sheet or dialog that is drawn for one showing and leaves the page after it. `hidden` hears of its end,
 * by whoever's hand. While `stays` says so, a step back does not close it. The answer closes it.
 */
export const showPassingOverlay = (
  template: TemplateResult,
  hidden?: () => void,
  stays?: () => boolean,
): (() => void) => {
  const host = document.body.appendChild(document.createElement('div'))
  render(template, host)
  const overlay = host.firstElementChild!
  // The one before may still be on its way out.
  overlay.id ||= `ov-passing-${++made}`
  showOverlay(overlay.id, {
    back: stays,
    hidden() {
      overlay.removeAttribute('id')
      setTimeout(() => host.remove(), LEAVING_MS)
      hidden?.()
    },
  })
  return () => hideOverlay(overlay.id)
}
