import { writeAttribute, writeStyle } from '../elements'

const DISMISS_PX = 60

/** For a banner at the top of the screen: a tap unfolds its text (`aria-expanded`), a swipe upward sends it away. */
export const wireToastGestures = (toast: HTMLElement, onDismiss: () => void): void => {
  const toggle = () => writeAttribute(toast, 'aria-expanded', String(toast.getAttribute('aria-expanded') !== 'true'))
  toast.addEventListener('click', toggle)
  toast.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' && event.key !== ' ') return
    event.preventDefault()
    toggle()
  })

  let startY: number | undefined
  const lifted = ({ changedTouches }: TouchEvent) =>
    startY === undefined ? 0 : Math.max(0, startY - (changedTouches[0]?.clientY ?? startY))
  const letGo = () => {
    startY = undefined
    writeStyle(toast, 'transition', '')
    writeStyle(toast, 'transform', '')
  }
  const onStart = ({ changedTouches }: TouchEvent) => {
    if (toast.classList.contains('show')) startY = changedTouches[0]?.clientY
  }
  const onMove = (event: TouchEvent) => {
    if (startY === undefined) return
    writeStyle(toast, 'transition', 'none')
    writeStyle(toast, 'transform', `translateY(${-lifted(event)}px)`)
  }
  toast.addEventListener('touchstart', onStart, { passive: true })
  toast.addEventListener('touchmove', onMove, { passive: true })
  toast.addEventListener('touchcancel', letGo)
  toast.addEventListener('touchend', (event) => {
    const far = lifted(event) > DISMISS_PX
    letGo()
    if (far) onDismiss()
  })
}
