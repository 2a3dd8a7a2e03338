import { render } from 'lit-html'

/** The first element of the page that matches. */
export const selectElement = <Found extends Element = HTMLElement>(selector: string): Found | null =>
  document.querySelector<Found>(selector)

export const nextFrame = (): Promise<number> => new Promise((resolve) => requestAnimationFrame(resolve))

/*
 * Several features watch the page for changes. What is written only when it differs
 * keeps them from waking one another for ever.
 */

export const writeClass = (element: Element, name: string, on: boolean): void => {
  if (element.classList.contains(name) !== on) element.classList.toggle(name, on)
}

/** Without a value the attribute goes. */
export const writeAttribute = (element: Element, name: string, value: string | null): void => {
  if (element.getAttribute(name) === value) return
  if (value === null) element.removeAttribute(name)
  else element.setAttribute(name, value)
}

/** Without a value the property goes. */
export const writeStyle = (element: HTMLElement, name: string, value: string): void => {
  if (element.style.getPropertyValue(name) !== value) element.style.setProperty(name, value)
}

/** The text of the element of that id, where the page has one. */
export const writeText = (id: string, text: string | number): void => {
  const element = selectElement(`#${id}`)
  if (element && element.textContent !== String(text)) element.textContent = String(text)
}

/** Draws a template once. What comes out is plain DOM from then on. */
export const drawOnce = (template: unknown): DocumentFragment => {
  const fragment = document.createDocumentFragment()
  render(template, fragment)
  return fragment
}

/** Whether what is left to scroll, with what is in view, fits into so many screens. */
export const isNearEnd = ({ scrollHeight, scrollTop, clientHeight }: Element, screens = 3): boolean =>
  scrollHeight - scrollTop <= screens * clientHeight
