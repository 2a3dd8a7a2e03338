import { isEditingField } from '../../../ui/web-view/app-height'
import { completesBack, firstStep } from './edge-swipe-rules'
import { placeLayers } from './nav-layers'
import { homeIsShown, type Navigation, navAnimationsOn } from './navigation'

const EDGE = 36

interface Drag {
  startX: number
  startY: number
  lastX: number
  lastAt: number
  /** Pixels in a millisecond, smoothed. */
  velocity: number
  /** From 0 in the chat to 1 at home. */
  progress: number
  /** Missing until the finger has chosen its way. */
  holdsChat?: () => boolean
}

/** A finger that starts at the left edge of the chat takes it away. */
export const installEdgeSwipeBack = (navigation: Navigation): void => {
  let drag: Drag | null = null

  const chatIsFree = () =>
    !navigation.navBusy() &&
    !homeIsShown() &&
    navAnimationsOn() &&
    !isEditingField() &&
    !document.body.classList.contains('drawer-open') &&
    !document.querySelector('.sheet.show, .dialog.show, .overlay.show')

  const move = (event: TouchEvent) => {
    const touch = event.touches[0]
    if (!drag || !touch) return
    const dx = touch.clientX - drag.startX
    if (!drag.holdsChat) {
      const step = firstStep(dx, touch.clientY - drag.startY)
      if (step === 'wait') return
      if (step === 'engage' && chatIsFree()) drag.holdsChat = navigation.beginGesture()
    }
    // The finger wants something else, or a notification has opened another chat under it.
    if (!drag.holdsChat?.()) {
      drag = null
      return
    }
    if (event.cancelable) event.preventDefault()
    const dt = event.timeStamp - drag.lastAt
    if (dt > 0) drag.velocity = 0.8 * drag.velocity + (0.2 * (touch.clientX - drag.lastX)) / dt
    drag.lastX = touch.clientX
    drag.lastAt = event.timeStamp
    drag.progress = Math.min(1, Math.max(0, dx / (window.innerWidth || 390)))
    placeLayers(drag.progress)
  }

  const end = () => {
    if (drag?.holdsChat?.()) void navigation.finishGesture(drag.progress, completesBack(drag.progress, drag.velocity))
    drag = null
  }

  const listen = (target: EventTarget, how: 'addEventListener' | 'removeEventListener' = 'addEventListener') => {
    target[how]('touchmove', move as EventListener, { passive: false })
    target[how]('touchend', end)
    target[how]('touchcancel', end)
  }

  /**
   * A touch stays with the element on which it began. When a growing reply replaces that element,
   * the document hears no more of the finger.
   */
  let touched: EventTarget | null = null
  const follow = (target: EventTarget | null) => {
    if (touched) listen(touched, 'removeEventListener')
    touched = target
    if (touched) listen(touched)
  }

  const start = ({ touches, target, timeStamp }: TouchEvent) => {
    const touch = touches[0]
    if (drag || !touch || touch.clientX > EDGE || !chatIsFree()) return
    const { clientX, clientY } = touch
    drag = { startX: clientX, startY: clientY, lastX: clientX, lastAt: timeStamp, velocity: 0, progress: 0 }
    follow(target)
  }

  document.addEventListener('touchstart', start, { passive: true })
  listen(document)
}
