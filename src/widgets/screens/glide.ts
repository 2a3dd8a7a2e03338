type Places = Map<HTMLElement, DOMRect>

const running = new WeakMap<Element, Animation>()

/** Where things are on the screen now, in mid-air too. */
export const placesOf = (elements: Iterable<HTMLElement>): Places =>
  new Map([...elements].map((element) => [element, element.getBoundingClientRect()]))

export const stopGliding = (element: Element): void => running.get(element)?.cancel()

/** Whatever has been given a new place goes there from where it was, so that nothing jumps; `above` all others. */
export const glideFrom = (places: Places, { above = false } = {}): void => {
  // The oldest iPhones cannot move things like that.
  if (!Element.prototype.animate || window.matchMedia('(prefers-reduced-motion: reduce)').matches) return
  for (const element of places.keys()) stopGliding(element)
  const now = placesOf(places.keys())
  for (const [element, from] of places) {
    const to = now.get(element)!
    const [dx, dy] = [from.left - to.left, from.top - to.top]
    if (!to.width || Math.abs(dx) + Math.abs(dy) < 1) continue
    const zIndex = above ? 1 : 'auto'
    const frames = [
      { transform: `translate(${dx}px, ${dy}px)`, zIndex },
      { transform: 'none', zIndex },
    ]
    running.set(element, element.animate(frames, { duration: 260, easing: 'cubic-bezier(.22,.8,.22,1)' }))
  }
}
