import { writeAttribute } from '../elements'

/** These speak at any moment, over whatever is open. */
const OVER_ALL = '.toast, .over-page, .notice, #call-pip'

const HIDDEN = '.sheet:not(.show), .dialog:not(.show), .overlay:not(.show)'

/**
 * What is hidden is out of reach by itself. While it still moves out, it takes the second tap of somebody in a hurry,
 * which would press something below.
 */
const isHidden = (element: Element): boolean =>
  element.matches(HIDDEN) || (element.children.length === 1 && element.children[0]!.matches(HIDDEN))

/** What lies beside `top`, or beside what holds it, up to the place that it covers. */
const besides = (top: Element, place: Element): Element[] => {
  const parent = top.parentElement
  if (top === place || !parent) return []
  return [...[...parent.children].filter((child) => child !== top), ...besides(parent, place)]
}

/**
 * `inert` has the browser style all that lies in it anew, which is felt with thousands of messages. They are hidden
 * from screen readers alone; the Tab key is held in the overlay as it is.
 */
const cover = (element: Element, on: boolean): void =>
  writeAttribute(element, element.id === 'chat' ? 'aria-hidden' : 'inert', on ? 'true' : null)

let covered: Element[] = []

/** Keys, fingers and screen readers reach nothing that `top` covers. Without one they reach everything. */
export const reachOnly = (top: Element | null): void => {
  const before = covered
  const place = top?.closest('#vemo-home') ?? document.body
  covered = top ? besides(top, place).filter((element) => !element.matches(OVER_ALL) && !isHidden(element)) : []
  for (const element of before) if (!covered.includes(element)) cover(element, false)
  for (const element of covered) cover(element, true)
}
