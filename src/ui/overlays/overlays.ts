import { ignoreSecondClick, layOnTop } from '../back'
import { keepFocusInside } from '../controls/keys'
import { selectElement, writeAttribute, writeClass, writeStyle } from '../elements'
import { phone } from '../phone'
import { reachOnly } from './reach'

/**
 * Sheets, dialogs and full overlays lie above the page while they carry the class "show".
 * The way out of each is its control marked `data-close`.
 */
const KINDS = '.sheet, .dialog, .overlay'

export interface OverlayOptions {
  /** Takes a step back inside the screen (a thread, a mode, a panel); false when the next step leads out of it. */
  back?(): boolean
  /** It has gone, by whoever's hand. */
  hidden?(): void
  /** A place rather than a form: it makes way, with all above it, when the app goes to a chat or another tab. */
  isPlace?: boolean
  /** What is being written there is gone with it. What would come back at the next opening is given up here. */
  losesWords?: true | (() => void)
  /**
   * It is about the active role, and makes way for another one, with all that lies above it. While the user is writing
   * there it stays, so it has to save for the role it was opened for. With `always` it goes in any case, and alone.
   */
  ofRole?: boolean | 'always'
  /** It came by itself over whatever was there, and does not go with that. */
  isCall?: boolean
}

interface Shown extends OverlayOptions {
  overlay: HTMLElement
  level: number
  /** Gets the focus back. */
  opener: Element | null
  leaveTop(): void
}

/** In the order in which they were opened. */
const shown: Shown[] = []
const listeners: (() => void)[] = []

const find = (id: string): HTMLElement | null => selectElement(`#${id}`)

export const isOverlayShown = (id: string): boolean => shown.some(({ overlay }) => overlay.id === id)

const WORD_FIELDS = 'textarea, input:not([type]), input[type="text"], input[type="password"]'

/** Fields that the user has written in since their overlay opened. */
const writtenIn = new WeakSet<EventTarget>()

/** A question is open, or words stand in a field: they would be lost if the app went elsewhere by itself. */
export const overlayAwaitsUser = (): boolean =>
  shown.some(
    ({ overlay }) =>
      overlay.matches('.dialog') ||
      [...overlay.querySelectorAll<HTMLInputElement>(WORD_FIELDS)].some(
        ({ value, offsetParent }) => value && offsetParent,
      ),
  )

/** The uppermost of those that cover the whole screen. */
export const topFullOverlay = (): HTMLElement | undefined =>
  shown.filter(({ overlay }) => overlay.matches('.overlay')).pop()?.overlay

export const onOverlaysChanged = (listener: () => void): void => void listeners.push(listener)

const dress = (overlay: HTMLElement, name: string, value: string | null): void => {
  if (overlay.getAttribute(name) === value) return
  writeAttribute(overlay, name, value)
  for (const listener of listeners) listener()
}

/** Gives a page a theme of its own; with null it follows the app's. */
export const setOverlayTheme = (overlay: HTMLElement, theme: string | null): void => dress(overlay, 'data-theme', theme)

/** For a page with a picture behind the status bar: the ink that reads there. With null the theme decides. */
export const setOverlayBarInk = (overlay: HTMLElement, ink: 'light' | 'dark' | null): void =>
  dress(overlay, 'data-bar-ink', ink)

/** Covers come and go in any order, so what they leave in reach is found anew. A panel of the home lies below them all. */
export const refreshReach = (): void => reachOnly(shown[shown.length - 1]?.overlay ?? selectElement('.home-panel.open'))

const pressWayOut = (overlay: HTMLElement): void => {
  const controls = [...overlay.querySelectorAll<HTMLElement>('[data-close]')]
  const wayOut = controls.find((control) => control.closest(KINDS) === overlay)
  if (wayOut) wayOut.click()
  else hideOverlay(overlay.id)
}

export const showOverlay = (id: string, options: OverlayOptions = {}): void => {
  const overlay = find(id)
  if (!overlay || isOverlayShown(id)) return
  for (const field of overlay.querySelectorAll(WORD_FIELDS)) writtenIn.delete(field)
  const level = (shown[shown.length - 1]?.level ?? 60) + 1
  const leaveTop = layOnTop(() => options.back?.() || pressWayOut(overlay))
  shown.push({ ...options, overlay, level, opener: document.activeElement, leaveTop })
  writeStyle(overlay, 'z-index', String(level))
  writeAttribute(overlay, 'tabindex', '-1')
  refreshReach()
  // One that has just come into the page has to be laid out once, or it would not move in.
  void overlay.offsetHeight
  overlay.scrollTop = 0
  writeClass(overlay, 'show', true)
  overlay.focus({ preventScroll: true })
  for (const listener of listeners) listener()
}

export const hideOverlay = (id: string): void => {
  const one = shown.find(({ overlay }) => overlay.id === id)
  if (!one) return
  const wasOnTop = one === shown[shown.length - 1]
  shown.splice(shown.indexOf(one), 1)
  one.leaveTop()
  // What came over it would give the focus back to something that is gone.
  for (const above of shown) if (one.overlay.contains(above.opener)) above.opener = one.opener
  writeClass(one.overlay, 'show', false)
  refreshReach()
  if (wasOnTop && one.opener instanceof HTMLElement && one.opener !== document.body) {
    one.opener.focus({ preventScroll: true })
  }
  one.hidden?.()
  for (const listener of listeners) listener()
}

const hideFrom = (at: number): void => {
  for (const { overlay } of shown.slice(at).reverse()) hideOverlay(overlay.id)
}

export const hideAllOverlays = (): void => hideFrom(0)

/** Without a call, which has come over them by chance. */
const shownFrom = (id: string): HTMLElement[] => {
  const at = shown.findIndex(({ overlay }) => overlay.id === id)
  return at < 0 ? [] : shown.slice(at).flatMap(({ overlay, isCall }) => (isCall ? [] : overlay))
}

export const hideOverlaysAbove = (id: string): void => {
  for (const overlay of shownFrom(id).slice(1).reverse()) hideOverlay(overlay.id)
}

/** The user is writing there, or in what lies above it. */
export const isWrittenIn = (id: string): boolean =>
  shownFrom(id)
    .flatMap((overlay) => [...overlay.querySelectorAll<HTMLInputElement>(WORD_FIELDS)])
    .some((field) => writtenIn.has(field) && field.value && field.offsetParent)

const placesWithWords = (): Shown[] => shown.filter(({ overlay, losesWords }) => losesWords && isWrittenIn(overlay.id))

/** Words would be lost if all places made way now. */
export const placesLoseWords = (): boolean => placesWithWords().length > 0

/** The user has agreed to lose them. */
export const giveUpWords = (): void => {
  for (const { losesWords } of placesWithWords()) if (typeof losesWords === 'function') losesWords()
}

/** Another role is the active one: it may have called. */
const makeWayForRole = (): void => {
  for (const { overlay, ofRole } of [...shown].reverse()) {
    if (ofRole === 'always') hideOverlay(overlay.id)
    else if (ofRole && !isWrittenIn(overlay.id)) {
      hideOverlaysAbove(overlay.id)
      hideOverlay(overlay.id)
    }
  }
}

const lowestPlace = (): number => shown.findIndex(({ isPlace }) => isPlace)

export const hidePlaces = (): void => {
  const lowest = lowestPlace()
  if (lowest >= 0) hideFrom(lowest)
}

/** A question stands above a place: it would go with it, and count as refused. */
export const placesAwaitAnswer = (): boolean =>
  lowestPlace() >= 0 && shown.slice(lowestPlace()).some(({ overlay }) => overlay.matches('.dialog'))

/**
 * A control marked `data-close` closes its overlay, unless its own listener has prevented the default;
 * a tap beside a sheet or a dialog presses that control.
 */
export const startOverlays = (): void => {
  document.addEventListener('click', ignoreSecondClick, true)
  phone().events.on('morvik-profile-changed', makeWayForRole)
  document.addEventListener('input', ({ target }) => target && writtenIn.add(target))
  document.addEventListener('click', ({ target, defaultPrevented }) => {
    if (defaultPrevented || !(target instanceof Element)) return
    if (target.matches('.sheet.show, .dialog.show')) pressWayOut(target as HTMLElement)
    const overlay = target.closest('[data-close]')?.closest(KINDS)
    if (overlay) hideOverlay(overlay.id)
  })
  document.addEventListener('keydown', (event) => {
    const top = shown[shown.length - 1]
    if (top && event.key === 'Tab' && !event.defaultPrevented) keepFocusInside(top.overlay, event)
  })
}
