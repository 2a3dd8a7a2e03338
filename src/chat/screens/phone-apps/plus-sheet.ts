import { html } from 'lit-html'
import { drawOnce, selectElement, writeAttribute, writeClass, writeStyle } from '#src/ui/elements'
import { closeChatKeyboard } from '#src/ui/web-view/app-height'
import { isIos } from '#src/ui/web-view/platform'
import { closePanel } from '../composer/panels/panels'

const IOS_ORDER = ['plus-image', 'plus-emoji', 'plus-file', 'plus-transfer', 'plus-embodied']
const ANDROID_ORDER = ['plus-image', 'plus-file', 'plus-emoji', 'plus-embodied', 'plus-transfer']
const ANDROID_LABELS = { 'plus-image': '照片', 'plus-file': '文件' }

const MOVES_PX = 6
const CLOSES_PX = 80

const letDragAway = (sheet: HTMLElement): void => {
  let drag: { pointerId: number; top: number; down: number } | undefined
  /** The click comes after the release, so this outlasts the drag. */
  let wasDragged = false

  const hold = (down: number | null) => {
    writeClass(sheet, 'dragging', down !== null)
    writeStyle(sheet, '--sheet-drag', down === null ? '' : `${down}px`)
  }

  sheet.addEventListener('pointerdown', ({ pointerId, pointerType, clientY, target }) => {
    wasDragged = false
    if (pointerType === 'mouse' && (target as Element).closest('button')) return
    drag = { pointerId, top: clientY, down: 0 }
    // A finger stays with what it pressed by itself.
    if (pointerType === 'mouse') sheet.setPointerCapture(pointerId)
  })
  sheet.addEventListener('pointermove', ({ pointerId, clientY }) => {
    if (drag?.pointerId !== pointerId) return
    drag.down = Math.max(0, clientY - drag.top)
    wasDragged ||= drag.down > MOVES_PX
    if (wasDragged) hold(drag.down)
  })
  const release = ({ pointerId }: PointerEvent) => {
    if (drag?.pointerId !== pointerId) return
    if (drag.down > CLOSES_PX) closePanel()
    drag = undefined
    hold(null)
  }
  sheet.addEventListener('pointerup', release)
  sheet.addEventListener('pointercancel', release)
  const stopClick = (event: Event) => {
    if (wasDragged) event.stopPropagation()
    wasDragged = false
  }
  sheet.addEventListener('click', stopClick, true)
}

/** In the phone apps what can go into a message comes as a sheet from the bottom edge. */
export const startPlusSheet = (): void => {
  const sheet = selectElement('#plus-panel')!
  writeAttribute(sheet, 'role', 'dialog')
  writeAttribute(sheet, 'aria-label', '更多')
  sheet.prepend(...(isIos() ? IOS_ORDER : ANDROID_ORDER).map((id) => selectElement(`#${id}`)!))
  if (!isIos())
    for (const [id, label] of Object.entries(ANDROID_LABELS)) selectElement(`#${id}`)!.lastChild!.textContent = label
  sheet.after(drawOnce(html`<div class="plus-backdrop" @click=${closePanel}></div>`))
  letDragAway(sheet)
  // The keyboard would lie over it.
  selectElement('#btn-attach')!.addEventListener('click', () => {
    selectElement('#input')!.blur()
    closeChatKeyboard()
  })
}
