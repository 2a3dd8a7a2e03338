import { html, nothing } from 'lit-html'
import { icon } from '#src/ui/icons/icon'
import type { WidgetKind, WidgetSize } from '../../types'
import { WIDGET_KINDS } from '../../widget-rules'

/* What the cards are made of. Their height is fixed, so every text has its number of lines. */

export const isShort = (size: WidgetSize): boolean => size === 'hs' || size === 'bar'

/** "2026-03-09" as "3月9日". */
export const monthDayLabel = (date: string): string => {
  const [, month, day] = date.split('-').map(Number)
  return month && day ? `${month}月${day}日` : ''
}

export const kindIcon = (kind: WidgetKind) => {
  const name = WIDGET_KINDS[kind].icon
  return icon(name === 'photo' ? 'image' : name)
}

export const labelOf = (kind: WidgetKind): string => WIDGET_KINDS[kind].label

export const titleLine = (text: unknown) => html`<p class="ew-title ew-1">${text}</p>`
export const textLine = (text: unknown) => html`<p class="ew-text ew-1">${text}</p>`
export const metaLine = (text: unknown) => html`<p class="ew-meta ew-1">${text}</p>`
export const meta = (text: string) => (text ? html`<span class="ew-meta">${text}</span>` : nothing)

/** The whole card takes the tap; this only says where it leads. */
export const link = (text: string) => html`<span class="ew-link">${text} ›</span>`

export const widgetHeader = (kind: WidgetKind, right: unknown = nothing) =>
  html`<div class="ew-head">${kindIcon(kind)}<b>${labelOf(kind)}</b>${right}</div>`

export const widgetLabelRow = (kind: WidgetKind, right: unknown = nothing) =>
  html`<div class="ew-label">${kindIcon(kind)}<b>${labelOf(kind)}</b>${right}</div>`

export const iconDisc = (kind: WidgetKind) => html`<span class="ew-disc">${kindIcon(kind)}</span>`

export const mediumRow = (lead: unknown, column: unknown) =>
  html`<div class="ew-mrow">${lead}<div class="ew-col">${column}</div></div>`

export const shortRow = (lead: unknown, title: unknown, line: unknown, trailing: unknown = nothing) => html`
  <div class="ew-srow">
    ${lead}
    <div class="ew-col">${titleLine(title)}${line}</div>
    ${trailing}
  </div>
`

export const trail = (content: unknown) => html`<div class="ew-trail">${content}</div>`

/** A title that has to be read to its end. */
export const sentence = (text: string) => html`<small>${text}</small>`

export const xsBody = (visual: unknown, caption: unknown) => html`<div class="ew-xs-body">${visual}${caption}</div>`

export const xsTile = (glyph: unknown, title: string, sub: string) =>
  html`<div class="ew-xs-tile">${glyph}${titleLine(title)}${metaLine(sub)}</div>`

export const ruledPaper = (text: string, lines: number) =>
  html`<p class="ew-ruled ew-n" style="--lines: ${lines}">${text}</p>`

interface Nothing {
  /** Of the smallest card, which has no room for a link. */
  sub: string
  title: string
  link: string
  /** Of the wide card, where it says more. */
  wideLink?: string
}

/** A card whose kind has nothing to show yet says one sentence, and leads on. */
export const emptyCard = (kind: WidgetKind, size: WidgetSize, { sub, title, link: go, wideLink = go }: Nothing) => {
  if (size === 'xs') return xsTile(kindIcon(kind), labelOf(kind), sub)
  if (isShort(size)) return shortRow(iconDisc(kind), sentence(title), html`<p class="ew-link ew-1">${go} ›</p>`)
  if (size === 'm') return mediumRow(iconDisc(kind), [widgetLabelRow(kind), titleLine(title), link(wideLink)])
  return html`
    ${widgetHeader(kind)}${kind === 'diary' ? html`<div class="ew-blank"></div>` : nothing}
    <div class="ew-foot"><p class="ew-title ew-n">${title}</p>${link(go)}</div>
  `
}
