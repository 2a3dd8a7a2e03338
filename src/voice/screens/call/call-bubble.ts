import { clamp } from '#src/runtime/basics/value-rules'
import { writeStyle } from '#src/ui/elements'

const DRAG_FROM_PX = 8
const EDGE_PX = 8

/** The bubble of a shrunk call follows the finger; a touch that does not move it is a tap. */
export const makeDraggable = (bubble: HTMLElement, onTap: () => void): void => {
  let press: { x: number; y: number; from: DOMRect } | undefined
  let wasDragged = false
  const isOnButton = ({ target }: Event) => (target as Element).closest('#pip-mic, #pip-end') !== null

  bubble.addEventListener('pointerdown', (event) => {
    wasDragged = false
    if (isOnButton(event)) return
    press = { x: event.clientX, y: event.clientY, from: bubble.getBoundingClientRect() }
    bubble.setPointerCapture(event.pointerId)
  })
  bubble.addEventListener('pointermove', ({ clientX, clientY }) => {
    if (!press) return
    const [dx, dy] = [clientX - press.x, clientY - press.y]
    wasDragged ||= Math.hypot(dx, dy) >= DRAG_FROM_PX
    if (!wasDragged) return
    const { left, top, width, height } = press.from
    writeStyle(bubble, 'right', 'auto')
    writeStyle(bubble, 'left', `${clamp(left + dx, EDGE_PX, innerWidth - (width || 180) - EDGE_PX)}px`)
    writeStyle(bubble, 'top', `${clamp(top + dy, EDGE_PX, innerHeight - (height || 52) - EDGE_PX)}px`)
  })
  for (const name of ['pointerup', 'pointercancel']) {
    bubble.addEventListener(name, () => {
      press = undefined
    })
  }
  // Not on the finger's lifting: the click that follows it would land on the call screen.
  bubble.addEventListener('click', (event) => {
    if (!wasDragged && !isOnButton(event)) onTap()
    wasDragged = false
  })
}
