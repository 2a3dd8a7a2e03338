import { html, type SVGTemplateResult } from 'lit-html'

/** The picture of an empty page, 350 wide: one patch of lamplight, and thin lines over it. */
export const drawingHtml = (height: number, light: SVGTemplateResult, lines: SVGTemplateResult) => html`
  <svg class="drawing" viewBox="0 0 350 ${height}" aria-hidden="true">
    ${light}
    <g fill="none" stroke="currentColor" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round">${lines}</g>
  </svg>
`
