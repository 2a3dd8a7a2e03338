import { selectElement, writeAttribute, writeClass, writeStyle } from './elements'

/**
 * Sheets, dialogs and full overlays lie above the page while they carry the class "show". Each one's
 * markup stands in the page, and its way out is the control marked `data-close`.
 */
const ABOVE = '.sheet.show, .dialog.show, .overlay.show'

/** In the order in which they were opened; what each gave the focus back to when it closes. */
const open: { overlay: HTMLElement; opener: Element | null }[] = []

const find = (id: string): HTMLElement | null => selectElement(`#${id}`)

export const isOverlayShown = (id: string): boolean => find(id)?.classList.contains('show') ?? false

export const showOverlay = (id: string): void => {
  const overlay = find(id)
  if (!overlay || overlay.classList.contains('show')) return
  open.push({ overlay, opener: document.activeElement })
  writeStyle(overlay, 'z-index', String(60 + open.length))
  writeAttribute(overlay, 'tabindex', '-1')
  overlay.scrollTop = 0
  writeClass(overlay, 'show', true)
  overlay.focus({ preventScroll: true })
}

export const hideOverlay = (id: string): void => {
  const overlay = find(id)
  if (!overlay) return
  writeClass(overlay, 'show', false)
  const at = open.findIndex((one) => one.overlay === overlay)
  if (at < 0) return
  const [{ opener }] = open.splice(at, 1) as [(typeof open)[number]]
  if (opener instanceof HTMLElement && opener !== document.body) opener.focus({ preventScroll: true })
}

/** Closes what lies on top as its own cancel control does; false when nothing lies above the page. */
export const closeTopOverlay = (): boolean => {
  const top = open[open.length - 1]?.overlay ?? [...document.querySelectorAll<HTMLElement>(ABOVE)].pop()
  if (!top) return false
  const close = top.querySelector<HTMLElement>('[data-close]')
  if (close) close.click()
  else hideOverlay(top.id)
  return true
}

/**
 * A tap beside a sheet or a dialog, and Escape, press its `data-close`; that closes it,
 * unless the control's own listener has prevented the default.
 */
export const startOverlays = (): void => {
  document.addEventListener('click', ({ target, defaultPrevented }) => {
    if (defaultPrevented || !(target instanceof Element)) return
    if (target.matches('.sheet.show, .dialog.show')) closeTopOverlay()
    const overlay = target.closest('[data-close]')?.closest(ABOVE)
    if (overlay) hideOverlay(overlay.id)
  })
  document.addEventListener('keydown', (event) => {
    if (event.key === 'Escape' && !event.isComposing && closeTopOverlay()) event.preventDefault()
  })
}
