import { html } from 'lit-html'
import { icon } from '#src/ui/icons/icon'
import type { WidgetSize } from '../../types'
import { WIDGET_SIZES } from '../../widget-rules'

export const sheetHead = (title: string, note: string) => html`
  <header class="ew-sheet-head">
    <div><h2 class="title">${title}</h2><p class="note">${note}</p></div>
    <button class="icon-button" aria-label="关闭" data-close>${icon('close')}</button>
  </header>
`

export const sizeField = (sizes: readonly WidgetSize[], shown: WidgetSize, choose: (size: WidgetSize) => void) => {
  const choice = (size: WidgetSize) => html`
    <button role="radio" class=${size === shown ? 'on' : ''} aria-checked=${size === shown} @click=${() => choose(size)}
      >${WIDGET_SIZES[size].label}</button>
  `
  return html`
    <div class="field">
      <span class="label">尺寸</span>
      <div class="segment" role="radiogroup" aria-label="尺寸">${sizes.map(choice)}</div>
    </div>
  `
}
