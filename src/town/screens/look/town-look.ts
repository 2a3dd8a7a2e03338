import { html } from 'lit-html'
import { addMarkup } from '#src/ui/late-screen'
import './town.css'
import icons from './town-icons.svg?raw'

let added = false

/** Brings the town's own drawings into the page, once. */
export const addTownIcons = (): void => {
  if (!added) addMarkup(icons)
  added = true
}

/** `name` is that of a place or of a control in town-icons.svg. */
export const townIcon = (name: string) =>
  html`<svg class="icon" aria-hidden="true"><use href="#ct-${name}"></use></svg>`
