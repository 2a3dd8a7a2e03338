import { selectElement, writeClass, writeStyle } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { hideOverlay, isOverlayShown, showOverlay } from '#src/ui/overlays/overlays'
import { distance, type Point, toggleZoom, WHOLE, type Zoom, zoomTo } from '../../zoom-rules'
import markup from './image-viewer.html?raw'
import './image-viewer.css'

const ID = 'img-viewer'
const MOVED_PX = 6
const DOUBLE_TAP_MS = 300
const FADE_MS = 300
const OPENING_MS = 500

/** Shows one picture large: two fingers, two taps and the wheel zoom it, one tap puts it away. */
export const installImageViewer = () => {
  addMarkup(markup)
  const viewer = selectElement(`#${ID}`)!
  const picture = viewer.querySelector('img')!
  const fingers = new Map<number, Point>()
  let zoom: Zoom = WHOLE
  let pinch = { distance: 0, scale: 1 }
  let dragFrom = { x: 0, y: 0 }
  let moved = false
  let lastTap = 0
  let openedAt = 0

  const show = (next: Zoom) => {
    zoom = next
    const { scale, x, y } = next
    writeStyle(picture, 'transform', next === WHOLE ? '' : `translate(${x}px, ${y}px) scale(${scale})`)
  }

  const reset = () => {
    fingers.clear()
    lastTap = 0
    writeClass(viewer, 'free', false)
    show(WHOLE)
  }

  const hidden = () => {
    writeClass(viewer, 'free', false)
    setTimeout(() => {
      if (isOverlayShown(ID)) return
      picture.removeAttribute('src')
      reset()
    }, FADE_MS)
  }

  const holdAt = (finger: Point) => {
    dragFrom = { x: finger.x - zoom.x, y: finger.y - zoom.y }
  }

  const tap = (event: PointerEvent) => {
    const now = performance.now()
    const isSecond = now - lastTap < DOUBLE_TAP_MS
    lastTap = isSecond ? 0 : now
    if (isSecond) {
      writeClass(viewer, 'free', false)
      show(toggleZoom(zoom, event, { x: innerWidth / 2, y: innerHeight / 2 }))
      return
    }
    // Who has tapped the small picture twice does not mean to put the large one away.
    if (now - openedAt < OPENING_MS) return
    setTimeout(() => {
      if (lastTap === now && zoom === WHOLE) hideOverlay(ID)
    }, DOUBLE_TAP_MS)
  }

  const lift = (event: PointerEvent) => {
    if (!fingers.delete(event.pointerId)) return
    const [left] = [...fingers.values()]
    // The finger that stays after a pinch takes the picture where it is.
    if (left) holdAt(left)
    else if (event.type === 'pointerup' && !moved) tap(event)
  }

  viewer.addEventListener('pointerdown', (event) => {
    if ((event.target as Element).closest('[data-close]')) return
    fingers.set(event.pointerId, { x: event.clientX, y: event.clientY })
    moved = false
    const [one, two] = [...fingers.values()]
    if (one && two) pinch = { distance: distance(one, two), scale: zoom.scale }
    else holdAt(one!)
    writeClass(viewer, 'free', true)
    event.preventDefault()
  })
  viewer.addEventListener('pointermove', (event) => {
    const before = fingers.get(event.pointerId)
    if (!before) return
    const now = { x: event.clientX, y: event.clientY }
    if (distance(before, now) > MOVED_PX) moved = true
    fingers.set(event.pointerId, now)
    const [one, two] = [...fingers.values()]
    if (one && two) {
      if (pinch.distance) show(zoomTo(zoom, (pinch.scale * distance(one, two)) / pinch.distance))
    } else if (zoom.scale > 1) {
      show({ ...zoom, x: now.x - dragFrom.x, y: now.y - dragFrom.y })
    }
  })
  viewer.addEventListener('pointerup', lift)
  viewer.addEventListener('pointercancel', lift)
  viewer.addEventListener('wheel', (event) => {
    event.preventDefault()
    writeClass(viewer, 'free', true)
    show(zoomTo(zoom, zoom.scale - event.deltaY * 0.002))
  })

  return {
    open(source: string) {
      picture.src = source
      openedAt = performance.now()
      reset()
      showOverlay(ID, { hidden })
    },
  }
}
