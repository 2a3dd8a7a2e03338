/** The key is meant for an input method. Safari ends a composition before it tells of the key that has ended it. */
export const isComposing = (event: KeyboardEvent): boolean => event.isComposing || event.keyCode === 229

/** Enter that says "done": not the one that picks an input method's candidate, nor Shift and Enter for a new line. */
export const isEnter = (event: KeyboardEvent): boolean =>
  event.key === 'Enter' && !event.shiftKey && !isComposing(event)

const CONTROLS = 'a[href], button, input, select, textarea, summary, iframe, audio[controls], [tabindex]'

const takesFocus = (control: HTMLElement): boolean =>
  !control.closest('[inert]') &&
  control.tabIndex >= 0 &&
  !control.matches(':disabled, details:not([open]) > :not(summary), details:not([open]) > :not(summary) *') &&
  control.getClientRects().length > 0 &&
  getComputedStyle(control).visibility === 'visible'

/** Tab goes round among the controls of `inside`. */
export const keepFocusInside = (inside: HTMLElement, event: KeyboardEvent): void => {
  const controls = [...inside.querySelectorAll<HTMLElement>(CONTROLS)].filter(takesFocus)
  if (event.shiftKey) controls.reverse()
  const focused = document.activeElement
  const isAmong = focused !== inside && inside.contains(focused)
  if (isAmong && focused !== controls[controls.length - 1]) return
  event.preventDefault()
  controls[0]?.focus()
}
