import { html, render } from 'lit-html'
import { writeAttribute } from '#src/ui/elements'
import { phone } from '#src/ui/phone'
import { localStore, storeIfRoom } from '#src/ui/stored/local-store'
import './paper-style.css'

const PINNED_STYLES = { default: '默认', cats: '猫猫', garden: '花园' }

/** In the phone apps the notes lie on a page of paper; on the iPhone one chooses which. */
export const initPinnedNoteStyle = (overlays: HTMLElement[]): void => {
  const key = `vemo_${phone().platform}_pinned_style_v1`

  const choose = (style: string) => {
    storeIfRoom(key, style)
    show(style)
  }

  const show = (chosen: string) => {
    const choices = Object.entries(PINNED_STYLES).map(
      ([style, label]) =>
        html`<button data-pinned-style-choice=${style} aria-pressed=${style === chosen} @click=${() => choose(style)}>${label}</button>`,
    )
    for (const overlay of overlays) {
      writeAttribute(overlay, 'data-pinned-style', chosen)
      render(choices, overlay.querySelector<HTMLElement>('.ipn-style-picker')!)
    }
  }

  for (const overlay of overlays) writeAttribute(overlay.querySelector('[data-close]')!, 'aria-label', '关闭重要便签')
  show(Object.keys(PINNED_STYLES).find((style) => style === localStore.getItem(key)) ?? 'default')
}
