import { clamp } from '#src/runtime/basics/value-rules'
import { writeClass, writeStyle } from '#src/ui/elements'

const BUTTON_PX = 72
const PULL_PX = 1.3 * BUTTON_PX
const DRAG_FROM_PX = 8
const SCROLL_FROM_PX = 10

interface Finger {
  item: HTMLElement
  pointerId: number
  x: number
  y: number
  base: number
  /** Known once the finger drags. */
  shift?: number
}

const shiftTo = (item: HTMLElement, px: number): void => writeStyle(item, 'transform', px ? `translateX(${px}px)` : '')

/** A song slides to the left and shows its delete button; one at a time. */
export const enableSongSwipeDelete = (list: HTMLElement): void => {
  let opened: HTMLElement | undefined
  let finger: Finger | undefined

  const settle = (item: HTMLElement, open: boolean): void => {
    shiftTo(item, open ? -BUTTON_PX : 0)
    opened = open ? item : undefined
  }

  document.addEventListener(
    'pointerdown',
    ({ target }) => opened && !opened.contains(target as Node) && settle(opened, false),
    true,
  )

  list.addEventListener('pointerdown', ({ target, pointerId, clientX: x, clientY: y, isPrimary }) => {
    const item = (target as Element).closest<HTMLElement>('.settings-hub-song-item')
    if (!item || !isPrimary || (target as Element).closest('[data-song-del]')) return
    finger = { item, pointerId, x, y, base: item === opened ? -BUTTON_PX : 0 }
  })

  list.addEventListener('pointermove', ({ pointerId, clientX, clientY }) => {
    if (finger?.pointerId !== pointerId) return
    const across = clientX - finger.x
    if (finger.shift === undefined) {
      if (Math.abs(clientY - finger.y) > Math.max(SCROLL_FROM_PX, Math.abs(across))) finger = undefined
      if (!finger || Math.abs(across) < DRAG_FROM_PX) return
      writeClass(finger.item, 'ios-dragging', true)
      finger.item.setPointerCapture(pointerId)
    }
    finger.shift = clamp(finger.base + across, -PULL_PX, 0)
    shiftTo(finger.item, finger.shift)
  })

  const lift = ({ pointerId, type }: PointerEvent): void => {
    if (finger?.pointerId !== pointerId) return
    const { item, shift = 0 } = finger
    finger = undefined
    writeClass(item, 'ios-dragging', false)
    settle(item, type === 'pointerup' && shift < -BUTTON_PX / 2)
  }
  list.addEventListener('pointerup', lift)
  list.addEventListener('pointercancel', lift)

  // Who cannot swipe reaches the button by the focus.
  list.addEventListener('focusin', ({ target }) => {
    const item = (target as Element).parentElement!
    if (opened && opened !== item) settle(opened, false)
    settle(item, true)
    item.parentElement!.scrollLeft = 0
  })
}
