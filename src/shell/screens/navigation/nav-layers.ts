import { selectElement, writeStyle } from '#src/ui/elements'
import { isNativeApp } from '#src/ui/web-view/platform'

/** What moves when the chat comes or goes, beside the home itself. */
const CHAT_LAYERS = ['ios-theme-chat-bg', 'topbar', 'chat', 'composer', 'imsgblack-contact-card']

/** By so many percent of its width the home steps aside for the chat. */
export const HOME_SHIFT = -28

export const homeElement = (): HTMLElement => selectElement('#vemo-home')!

export const chatLayers = (): HTMLElement[] => CHAT_LAYERS.flatMap((id) => selectElement(`#${id}`) ?? [])

/** Page-level layers of a transition, made when they are first needed. */
const navLayer = (id: string): HTMLElement => {
  const known = selectElement(`#${id}`)
  if (known) return known
  const layer = document.createElement('div')
  layer.id = id
  layer.setAttribute('aria-hidden', 'true')
  document.body.append(layer)
  return layer
}

/** An opaque sheet under the chat, so that the home never shows through it; in a browser also its shadow. */
export const slidingLayers = (): HTMLElement[] => [
  ...(isNativeApp() ? [] : [navLayer('vemo-nav-veil')]),
  navLayer('vemo-nav-page'),
  ...chatLayers(),
]

/** Darkens the home while the chat comes; the phone apps do without. */
export const dimLayer = (): HTMLElement | null => (isNativeApp() ? null : navLayer('vemo-nav-dim'))

/** Puts the chat where it is after so much of the way out, from 0 to 1; the home follows at its own pace. */
export const placeLayers = (way: number): void => {
  for (const layer of slidingLayers()) writeStyle(layer, 'transform', `translateX(${(way * 100).toFixed(2)}%)`)
  writeStyle(homeElement(), 'transform', `translateX(${(HOME_SHIFT * (1 - way)).toFixed(2)}%)`)
}

export const resetNavLayers = (): void => {
  for (const layer of [homeElement(), ...slidingLayers()]) layer.style.removeProperty('transform')
}
