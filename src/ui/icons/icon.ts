import { html } from 'lit-html'
import type { IconName } from './names'

export const icon = (name: IconName) => html`<svg class="icon" aria-hidden="true"><use href="#i-${name}"></use></svg>`
