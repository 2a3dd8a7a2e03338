import { somethingLiesOnTop } from '#src/ui/back'
import { homeIsShown } from '#src/ui/home-shown'
import { isEditingField } from '#src/ui/web-view/app-height'
import { goBack } from './back'
import { completesBack, firstStep } from './edge-swipe-rules'
import { placeLayers } from './nav-layers'
import { type Navigation, navAnimationsOn } from './navigation'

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
  /** The chat goes with the finger; anything else stays until the finger lifts, and then takes its step back. */
  ofChat: boolean
  /** Missing until the finger has chosen its way. */
  holds?: () => boolean
}

/** Sliders, boards and rows that scroll sideways have their own use for the finger. */
const takesTheFinger = (element: Element | null): boolean =>
  element !== null &&
  (element.matches('input[type=range]') ||
    element.scrollLeft > 0 ||
    getComputedStyle(element).touchAction === 'none' ||
    takesTheFinger(element.parentElement))

/** A finger that starts at the left edge leads back. */
export const installEdgeSwipeBack = (navigation: Navigation): void => {
  let drag: Drag | null = null

  const chatIsOnTop = () => !homeIsShown() && !somethingLiesOnTop()

  const isFree = (ofChat: boolean) =>
    !navigation.navBusy() && !isEditingField() && ofChat === chatIsOnTop() && (!ofChat || navAnimationsOn())

  const move = (event: TouchEvent) => {
    const touch = event.touches[0]
    if (!drag || !touch) return
    const dx = touch.clientX - drag.startX
    if (!drag.holds) {
      const step = firstStep(dx, touch.clientY - drag.startY)
      if (step === 'wait') return
      if (step === 'engage' && isFree(drag.ofChat)) {
        drag.holds = drag.ofChat ? navigation.beginGesture() : () => !chatIsOnTop()
      }
    }
    // The finger wants something else, or a notification has opened another chat under it.
    if (!drag.holds?.()) {
      drag = null
      return
    }
    if (event.cancelable) event.preventDefault()
    const dt = event.timeStamp - drag.lastAt
    if (dt > 0) drag.velocity = 0.8 * drag.velocity + (0.2 * (touch.clientX - drag.lastX)) / dt
    drag.lastX = touch.clientX
    drag.lastAt = event.timeStamp
    drag.progress = Math.min(1, Math.max(0, dx / (window.innerWidth || 390)))
    if (drag.ofChat) placeLayers(drag.progress)
  }

  const end = ({ type }: Event) => {
    if (drag?.holds?.()) {
      const complete = completesBack(drag.progress, drag.velocity)
      if (drag.ofChat) void navigation.finishGesture(drag.progress, complete)
      else if (complete && type === 'touchend') goBack()
    }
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
    if (drag || !touch || touch.clientX > EDGE) return
    const ofChat = chatIsOnTop()
    if (!isFree(ofChat) || (!ofChat && takesTheFinger(target as Element))) return
    const { clientX, clientY } = touch
    drag = { startX: clientX, startY: clientY, lastX: clientX, lastAt: timeStamp, velocity: 0, progress: 0, ofChat }
    follow(target)
  }

  document.addEventListener('touchstart', start, { passive: true })
  listen(document)
}
