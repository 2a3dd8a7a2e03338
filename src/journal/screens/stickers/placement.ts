import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { setSlider } from '#src/ui/controls/slider'
import { boundedPlacement, boundsOf } from '../../art/sticker-rules'
import type { JournalSticker, StickerFrame } from '../../types'
import { type Book, closeSheet, control, openSheet } from '../book/book'
import { legacyLayerHtml, photoOf } from './layers'
import { changeSticker, commitStickers, stickersOn } from './surface'

const FRAMES: [StickerFrame, string][] = [
  ['photo', '白边相片'],
  ['circle', '圆形'],
  ['cut', '原图'],
]

const sliderHtml = (book: Book, sticker: JournalSticker, name: 'rotation' | 'size', label: string) => {
  const [min, max] = boundsOf(sticker.space)[name]
  const value = Math.round(boundedPlacement(sticker)[name])
  const sliderOf = ({ target }: Event) => target as HTMLInputElement
  return html`
    <label class="jn-slider">
      <span>${label}</span>
      <input
        class="slider"
        type="range"
        min=${min}
        max=${max}
        .value=${live(String(value))}
        style=${live(`--at: ${((value - min) / (max - min)) * 100}%`)}
        @input=${(event: Event) => setSlider(sliderOf(event), sliderOf(event).valueAsNumber)}
        @change=${(event: Event) =>
          control(book, () => changeSticker(book, sticker.id, { [name]: sliderOf(event).valueAsNumber }))()}
      />
    </label>
  `
}

const framesHtml = (book: Book, sticker: JournalSticker) => html`
  <div class="segment">
    ${FRAMES.map(([frame, label]) => {
      const isOn = frame === boundedPlacement(sticker).frame
      const choose = control(book, () => changeSticker(book, sticker.id, { frame }))
      return html`<button class=${isOn ? 'on' : ''} aria-pressed=${isOn} @click=${choose}>${label}</button>`
    })}
  </div>
`

/** For the selected sticker, else the uppermost. A day is too small to drag in, so the calendar has a stage for it. */
export const placementHtml = (book: Book) => {
  const stickers = stickersOn(book)
  const sticker = stickers.find(({ id }) => id === book.selected) ?? stickers[stickers.length - 1]
  book.selected = sticker?.id ?? ''
  const remove = async () => {
    await commitStickers(
      book,
      stickersOn(book).filter(({ id }) => id !== sticker?.id),
    )
    // Or the panel would take the next one, with the button still under the finger.
    if (book.decorating) closeSheet(book)
  }
  const hint = book.decorating
    ? '关闭面板即可在纸页上拖动，右下角手柄可缩放。'
    : '拖动贴纸调整位置，点已有贴纸即可编辑。'
  return html`
    <div class="jn-placement">
      ${
        book.decorating
          ? nothing
          : html`<div class="jn-stage"><b>${Number(book.day.slice(8))}</b>${legacyLayerHtml(book, true)}</div>`
      }
      <div class="jn-placement-controls">
        ${
          sticker
            ? html`
                <p class="small">${hint}</p>
                ${sliderHtml(book, sticker, 'rotation', '旋转')}${sliderHtml(book, sticker, 'size', '大小')}
                ${photoOf(book, sticker) ? framesHtml(book, sticker) : nothing}
                <button class="button slim danger" @click=${control(book, remove)}>移除这张贴纸</button>
              `
            : html`<p class="jn-nothing">选一张贴纸，放进这一天。</p>`
        }
      </div>
    </div>
  `
}

export const openPlacement = (book: Book): void =>
  openSheet(book, { title: '调整贴纸', isClear: true, body: () => placementHtml(book) })
