import { html, nothing, type SVGTemplateResult, svg } from 'lit-html'
import { agent } from '#src/ui/agent'
import { pages } from '#src/ui/pages'
import { drawingHtml } from '#src/ui/pictures/drawing'
import './empty.css'

const emptyHtml = (light: SVGTemplateResult, lines: SVGTemplateResult) => (text: string, hint?: unknown) =>
  html`
  <div class="empty-state ph-empty">
    ${drawingHtml(160, svg`<g fill="var(--t-lamp)">${light}</g>`, svg`<path d="M1 150h348" />${lines}`)}
    <p class="voice">${text}</p>
    ${hint ? html`<p class="note">${hint}</p>` : nothing}
  </div>
`

/** A book that lies open beside a candle. */
export const emptyDiaryHtml = emptyHtml(
  svg`<circle cx="282" cy="62" r="34" opacity=".2" /><path d="M282 48c7 9 8 14 6 18a7 7 0 0 1-12 0c-2-4-1-9 6-18z" />`,
  svg`
    <path d="M134 142c-26-12-54-12-84-4V52c30-8 58-8 84 4 26-12 54-12 84-4v86c-30-8-58-8-84 4zM134 56v86M50 60h-8v90M218 60h8v90M66 76q26-5 52 2M66 94q14-3 28-1" />
    <path d="M272 82h20v60h-20zM282 82v-9M260 142h44l-6 8h-32z" />
  `,
)

/** An empty bag under a star. */
export const emptyWishlistHtml = emptyHtml(
  svg`<circle cx="236" cy="48" r="34" opacity=".2" /><path d="m236 30 6 12 13 2-10 9 3 13-12-6-12 6 3-13-10-9 13-2z" />`,
  svg`
    <path d="m76 150 7-88h78l7 88M102 80V56a20 20 0 0 1 40 0v24M142 80l26 20M168 100l14-2 18 16-12 14-18-16z" />
    <path d="M222 150v-28h52v28M218 112h60v10h-60zM248 112v38M248 112c-18-2-18-20-6-14zM248 112c18-2 18-20 6-14z" />
  `,
)

/** A page with nothing on it, and a lens. */
export const emptyHistoryHtml = emptyHtml(
  svg`<circle cx="248" cy="90" r="26" opacity=".55" />`,
  svg`
    <path d="M52 150V44a10 10 0 0 1 10-10h150a10 10 0 0 1 10 10v22M222 112v38M52 58h170M66 46h.1M76 46h.1M86 46h.1M72 82h70M72 100h108M72 118h44" />
    <circle cx="244" cy="88" r="28" /><path d="m264 108 32 42" />
  `,
)

/** Whether the role will ever write here; if not, the way to allow it. `name` is that of the tool among the permissions. */
export const writesHereHtml = (tool: string, name: string, hint: string) =>
  agent().getSettings().tools[tool] === 'deny'
    ? html`在工具权限里允许「${name}」，TA 才会往这里记。 <button class="more" @click=${pages.openToolConfig}>去允许</button>`
    : hint
