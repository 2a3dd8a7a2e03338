import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { isAndroid } from '#src/ui/web-view/platform'
import { isFloralCat, STICKER_DRAWINGS, type StickerDrawing } from '../../art/drawing-rules'
import { boundedPlacement } from '../../art/sticker-rules'
import type { JournalSticker } from '../../types'
import type { Book } from '../book/book'
import { dragHandlers } from './drag'
import { stickersOn } from './surface'

/** In the palette's order: on Android the cats come first. */
export const drawings = (): StickerDrawing[] =>
  isAndroid()
    ? [...STICKER_DRAWINGS.filter(isFloralCat), ...STICKER_DRAWINGS.filter((drawing) => !isFloralCat(drawing))]
    : STICKER_DRAWINGS

export const drawingHtml = (wanted: string | undefined) => {
  const { type, label, cell } = STICKER_DRAWINGS.find((drawing) => drawing.type === wanted) ?? drawings()[0]!
  return cell === undefined
    ? html`<img src="paper/stickers.svg#view-${type}" alt=${label} draggable="false" />`
    : html`<i class="jn-cat" role="img" aria-label=${label} style="--column: ${cell % 2}; --row: ${Math.floor(cell / 2)}"></i>`
}

export const bowHtml = ({ art }: Book) =>
  art.style === 'decorated' ? html`<img class="jn-bow" src="paper/stickers.svg#view-bow" alt="" />` : nothing

export const photoOf = ({ art }: Book, { asset }: JournalSticker): string | undefined =>
  asset ? art.assets.find(({ id }) => id === asset)?.src : undefined

const stickerHtml = (book: Book, sticker: JournalSticker, movable: boolean) => {
  const dragged = movable && book.drag?.stickerId === sticker.id && book.drag.shown
  const { x, y, size, rotation, frame } = dragged || boundedPlacement(sticker)
  const style = `left: ${x}%; top: ${y}%; --size: ${size}%; --turn: ${rotation}deg`
  const photo = photoOf(book, sticker)
  const picture = photo ? html`<img src=${photo} alt="照片贴纸" draggable="false" />` : drawingHtml(sticker.type)
  if (!movable) return html`<span class="jn-sticker" data-frame=${frame} style=${style}>${picture}</span>`
  const { down, move, up, cancel } = dragHandlers(book, sticker)
  return html`
    <button
      class="jn-sticker"
      data-frame=${frame}
      style=${style}
      aria-label="编辑贴纸"
      aria-pressed=${book.selected === sticker.id}
      .onpointerdown=${down}
      .onpointermove=${move}
      .onpointerup=${up}
      .onpointercancel=${cancel}
      .onlostpointercapture=${cancel}
      @click=${() => {
        book.selected = sticker.id
        book.paint()
      }}
    >${picture}${sticker.space === 'page' ? html`<span class="jn-handle" aria-hidden="true">↘</span>` : nothing}</button>
  `
}

/** By their ids: a sticker under a finger stays the same element, whatever else comes or goes. */
const stickersHtml = (book: Book, stickers: JournalSticker[], movable: boolean) =>
  repeat(
    stickers,
    ({ id }) => id,
    (sticker) => stickerHtml(book, sticker, movable),
  )

const isOnWholePage = ({ space }: JournalSticker): boolean => space === 'page'

export const pageLayerHtml = (book: Book) => html`
  <div class="jn-layer" data-space="page">${stickersHtml(book, stickersOn(book).filter(isOnWholePage), book.decorating)}</div>
`

/** A page's strip, the middle of the cover, or the calendar's stage. */
export const legacyLayerHtml = (book: Book, movable = false) => {
  const stickers = stickersOn(book).filter((sticker) => !isOnWholePage(sticker))
  return html`<div class="jn-layer" data-space="legacy">${stickersHtml(book, stickers, movable)}</div>`
}

export const dayStickersHtml = (book: Book, date: string) =>
  stickersHtml(book, stickersOn(book, [`calendar:${date}`]), false)
