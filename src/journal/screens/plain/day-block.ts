import { html } from 'lit-html'

/** A leaf of a tear-off calendar for "YYYY-MM-DD". */
export const dayBlockHtml = (date: string) =>
  html`<span class="plain-day"><b>${date.slice(8) || '--'}</b>${date && `${Number(date.slice(5, 7))}月`}</span>`
