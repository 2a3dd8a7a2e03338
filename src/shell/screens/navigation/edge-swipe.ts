import { isEditingField } from '../../../ui/web-view/app-height'
import { isAndroid } from '../../../ui/web-view/platform'
import { completesBack, firstStep } from './edge-swipe-rules'
import { placeLayers } from './nav-layers'
import { homeIsShown, NAV_EASING, type Navigation, navAnimationsOn } from './navigation'

const EDGE = 36

interface Drag {
  startX: number
  startY: number
  lastX: number
  lastAt: number
  /** Pixels in a millisecond, smoothed. */
  velocity: number
  /** From 0 in the chat to 1 at home; null until the finger has chosen its way. */
  progress: number | null
  isCurrent(): boolean
}

/** A finger that starts at the left edge of the chat takes it away. */
export const installEdgeSwipeBack = (navigation: Navigation): void => {
  let drag: Drag | null = null

  const start = (event: TouchEvent) => {
    const touch = event.touches[0]
    const closed =
      drag ||
      navigation.busy() ||
      homeIsShown() ||
      !navAnimationsOn() ||
      isEditingField() ||
      document.body.classList.contains('drawer-open') ||
      document.querySelector('.sheet.show, .dialog.show, .overlay.show')
    if (closed || !touch || touch.clientX > EDGE) return
    drag = {
      startX: touch.clientX,
      startY: touch.clientY,
      lastX: touch.clientX,
      lastAt: event.timeStamp,
      velocity: 0,
      progress: null,
      isCurrent: () => true,
    }
  }

  const move = (event: TouchEvent) => {
    const touch = event.touches[0]
    if (!drag || !touch) return
    // Something else has taken over the page, such as a notification that opens a chat.
    if (!drag.isCurrent()) {
      drag = null
      return
    }
    const dx = touch.clientX - drag.startX
    if (drag.progress === null) {
      const step = firstStep(dx, touch.clientY - drag.startY)
      if (step === 'refuse') drag = null
      if (step !== 'engage' || !drag) return
      drag.isCurrent = navigation.begin('gest')
    }
    event.preventDefault()
    const dt = event.timeStamp - drag.lastAt
    if (dt > 0) drag.velocity = 0.8 * drag.velocity + (0.2 * (touch.clientX - drag.lastX)) / dt
    drag.lastX = touch.clientX
    drag.lastAt = event.timeStamp
    drag.progress = Math.min(1, Math.max(0, dx / (window.innerWidth || 390)))
    placeLayers(drag.progress)
  }

  const end = () => {
    const ended = drag
    drag = null
    if (!ended || ended.progress === null || !ended.isCurrent()) return
    const back = completesBack(ended.progress, ended.velocity)
    const easing = back && !isAndroid() ? 'cubic-bezier(0.2,0.7,0.3,1)' : NAV_EASING
    void navigation.settleGesture(ended.progress, back ? 1 : 0, back ? 200 : 170, easing)
  }

  document.addEventListener('touchstart', start, { passive: true })
  document.addEventListener('touchmove', move, { passive: false })
  document.addEventListener('touchend', end)
  document.addEventListener('touchcancel', end)
}
