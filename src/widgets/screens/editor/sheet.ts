import { html, render } from 'lit-html'
import { hideOverlay, isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'

const ID = 'ew-sheet'
const SWIPE_PX = 40
const TAP_PX = 8

export interface WidgetSheet {
  /** Draws it anew when it is open. `closed` belongs to what is shown now, and hears of its end by whoever's hand. */
  show(label: string, content: unknown, closed?: () => void): void
  close(): void
  isOpen(): boolean
}

/** One sheet for the library and the settings: what it shows is drawn in place. */
export const createSheet = (): WidgetSheet => {
  let place: HTMLElement | undefined
  let whenClosed: (() => void) | undefined
  let pressedAt = 0

  const close = () => hideOverlay(ID)

  const lift = ({ clientY }: PointerEvent) => {
    const way = clientY - pressedAt
    if (way > SWIPE_PX || Math.abs(way) < TAP_PX) close()
  }

  return {
    close,
    isOpen: () => isOverlayShown(ID),
    show(label, content, closed) {
      place ??= document.body.appendChild(document.createElement('div'))
      whenClosed = closed
      render(
        html`
          <div class="sheet ew-sheet" id=${ID} role="dialog" aria-modal="true" aria-label=${label}>
            <div class="panel">
              <div class="ew-grip" @pointerdown=${(event: PointerEvent) => {
                pressedAt = event.clientY
                ;(event.currentTarget as Element).setPointerCapture(event.pointerId)
              }} @pointerup=${lift}></div>
              ${content}
            </div>
          </div>
        `,
        place,
      )
      showOverlay(ID, { hidden: () => whenClosed?.() })
    },
  }
}
