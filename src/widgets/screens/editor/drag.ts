import { writeStyle } from '#src/ui/elements'
import { dropIndex } from '../../grid-rules'
import { moveWidget } from '../../layout-rules'
import { glideFrom, placesOf } from '../glide'
import type { WidgetHost } from '../host/widget-host'

const PRESS_MS = 450
const EDIT_PRESS_MS = 280
const PRESS_SLOP = 8
const SCROLL_ZONE = 72
const SCROLL_STEP = 14
const REORDER_MS = 160
const CLICK_GUARD_MS = 700

interface Press {
  id: string
  pointerId: number
  x: number
  y: number
  /** Where the widget was when the finger came down. */
  rect: DOMRect
  timer?: ReturnType<typeof setTimeout>
}

interface Drag {
  id: string
  pointerId: number
  widget: HTMLElement
  /** From the widget's corner to the finger. */
  grab: { x: number; y: number }
  x: number
  y: number
  /** When and where the others made way last, or where the drag began. */
  reordered: { at: number; x: number; y: number }
  hasMoved: boolean
  frame: number
}

/**
 * Press and drag, as on the phone's own home. The widget itself follows the finger, out of its cell,
 * and stays the same element throughout: a touch belongs to the element on which it began.
 */
export const startDragging = (host: WidgetHost): { swallowsClick(): boolean; letGo(): void } => {
  const { grid, page } = host
  let press: Press | undefined
  let drag: Drag | undefined
  let guardUntil = 0

  const guardClick = () => {
    guardUntil = Date.now() + CLICK_GUARD_MS
  }

  const dropPress = () => {
    clearTimeout(press?.timer)
    press = undefined
  }

  const cellOf = (id: string) => grid.querySelector<HTMLElement>(`:scope > [data-wid="${id}"]`)

  /** Where the cells belong, also while they are still on their way there. */
  const cellAreas = () => {
    const { left, top } = grid.getBoundingClientRect()
    return host.current().items.flatMap(({ id }) => {
      const cell = cellOf(id)
      if (!cell) return []
      const [x, y] = [left + cell.offsetLeft - grid.offsetLeft, top + cell.offsetTop - grid.offsetTop]
      return { left: x, top: y, right: x + cell.offsetWidth, bottom: y + cell.offsetHeight }
    })
  }

  const reorder = (moving: Drag) => {
    const { id, x, reordered, hasMoved } = moving
    const y = moving.y + page.scrollTop
    // The others have just made way: what lies under a resting finger now must not send them back.
    if (!hasMoved || Math.hypot(x - reordered.x, y - reordered.y) < PRESS_SLOP) return
    const layout = host.current()
    const areas = cellAreas()
    const from = layout.items.findIndex((widget) => widget.id === id)
    const to = dropIndex(areas, x, moving.y)
    if (from < 0 || from === to || areas.length < layout.items.length) return
    moving.reordered = { at: Date.now(), x, y }
    host.setDraft(moveWidget(layout, id, to))
  }

  const follow = ({ widget, grab, x, y }: Drag) =>
    writeStyle(widget, 'transform', `translate(${x - grab.x}px, ${y - grab.y}px) scale(1.04)`)

  /** Once in a frame, also while the finger rests: it may have come here faster than the others make way. */
  const keepUp = () => {
    if (!drag) return
    const { top, bottom } = page.getBoundingClientRect()
    const above = SCROLL_ZONE - (drag.y - Math.max(top, 0))
    const below = SCROLL_ZONE - (Math.min(bottom, window.innerHeight) - drag.y)
    const step = Math.max(above, below, 0) / SCROLL_ZONE
    if (step && drag.hasMoved) page.scrollTop += Math.ceil(step * SCROLL_STEP) * (above > below ? -1 : 1)
    if (Date.now() - drag.reordered.at >= REORDER_MS) reorder(drag)
    drag.frame = requestAnimationFrame(keepUp)
  }

  const lift = ({ id, pointerId, rect, x, y }: Press) => {
    const widget = cellOf(id)?.querySelector<HTMLElement>('.ear-w')
    dropPress()
    if (!widget) return
    guardClick()
    grid.setPointerCapture(pointerId)
    const grab = { x: x - rect.left, y: y - rect.top }
    const reordered = { at: 0, x, y: y + page.scrollTop }
    drag = { id, pointerId, widget, grab, x, y, reordered, hasMoved: false, frame: 0 }
    for (const side of ['width', 'height'] as const) writeStyle(widget, side, `${rect[side]}px`)
    host.hold(id)
    follow(drag)
    drag.frame = requestAnimationFrame(keepUp)
  }

  const drop = () => {
    if (!drag) return
    const { widget, frame } = drag
    cancelAnimationFrame(frame)
    drag = undefined
    guardClick()
    const places = placesOf([widget])
    for (const name of ['transform', 'width', 'height']) writeStyle(widget, name, '')
    host.hold('')
    glideFrom(places, { above: true })
  }

  /** A long press begins the edit, and has the widget in hand already. */
  const pressed = () => {
    if (!press) return
    if (!host.isEditing()) {
      guardClick()
      if (!host.beginEdit(press.id)) return dropPress()
      navigator.vibrate?.(10)
    }
    lift(press)
  }

  const letGo = () => {
    dropPress()
    drop()
  }

  grid.addEventListener('pointerdown', (event) => {
    if (event.button || !event.isPrimary) return
    // Of a finger that the phone took away, nobody may have told.
    letGo()
    guardUntil = 0
    const target = event.target as Element
    const cell = target.closest<HTMLElement>('.ew-cell:not(.ew-add-cell)')
    if (!cell || target.closest('.ew-remove')) return
    const { pointerId, clientX: x, clientY: y } = event
    const rect = cell.getBoundingClientRect()
    press = { id: cell.dataset.wid!, pointerId, x, y, rect }
    if (host.isEditing() && target.closest('.ew-handle')) lift(press)
    else press.timer = setTimeout(pressed, host.isEditing() ? EDIT_PRESS_MS : PRESS_MS)
  })
  grid.addEventListener('pointermove', ({ pointerId, clientX: x, clientY: y }) => {
    if (press?.pointerId === pointerId && Math.hypot(x - press.x, y - press.y) > PRESS_SLOP) dropPress()
    if (drag?.pointerId !== pointerId) return
    Object.assign(drag, { x, y, hasMoved: true })
    follow(drag)
  })
  const fingerUp = ({ pointerId, type }: PointerEvent) => {
    if ((drag ?? press)?.pointerId !== pointerId) return
    if (drag && type === 'pointerup') reorder(drag)
    letGo()
  }
  grid.addEventListener('pointerup', fingerUp)
  grid.addEventListener('pointercancel', fingerUp)
  window.addEventListener('resize', letGo)
  // Without this the page would scroll away under the finger, and the browser would take the touch for itself.
  const keepPage = (event: TouchEvent) => {
    if (drag && event.cancelable) event.preventDefault()
  }
  grid.addEventListener('touchmove', keepPage, { passive: false })
  grid.addEventListener('contextmenu', (event) => {
    if (press || drag || host.isEditing()) event.preventDefault()
  })

  return {
    letGo,
    swallowsClick() {
      const guarded = Date.now() < guardUntil
      guardUntil = 0
      return guarded
    },
  }
}
