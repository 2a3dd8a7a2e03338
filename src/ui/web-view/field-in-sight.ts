/** Between the field and the edge, where its page asks for nothing else. */
const MARGIN = 12

/** A phone has moved the whole page for its keyboard. */
export const movePageBack = (): void => {
  if (window.scrollX || window.scrollY) window.scrollTo(0, 0)
}

/** What one presses when the field is filled, unless a bar holds it in sight anyway. */
const buttonAfter = (field: Element, around: Element): Element | undefined =>
  [...around.querySelectorAll('.button')].find(
    (button) => field.compareDocumentPosition(button) & Node.DOCUMENT_POSITION_FOLLOWING && !button.closest('.save'),
  )

/**
 * Brings the field out from under the keyboard, with its button where both have room. A phone moves the whole page for
 * that; now that the page ends where the keyboard begins, only what scrolls in it has to. Not `scrollIntoView`, which
 * moves the page after what is still sliding in.
 */
export const showField = (): void => {
  movePageBack()
  const field = document.activeElement!
  let isHeld = false
  for (let around = field.parentElement; around && !isHeld; around = around.parentElement) {
    const { overflowY, position, scrollPaddingTop, scrollPaddingBottom } = getComputedStyle(around)
    // A bar stays where it is, whatever scrolls under it.
    isHeld = /sticky|fixed/.test(position)
    if (overflowY !== 'auto') continue
    const seen = around.getBoundingClientRect()
    const top = seen.top + (Number.parseFloat(scrollPaddingTop) || MARGIN)
    const bottom = seen.bottom - (Number.parseFloat(scrollPaddingBottom) || MARGIN)
    const wanted = field.getBoundingClientRect()
    const buttonEnd = buttonAfter(field, around)?.getBoundingClientRect().bottom ?? 0
    const end = buttonEnd - wanted.top < bottom - top ? Math.max(buttonEnd, wanted.bottom) : wanted.bottom
    around.scrollTop += Math.min(wanted.top - top, Math.max(end - bottom, 0))
  }
}
