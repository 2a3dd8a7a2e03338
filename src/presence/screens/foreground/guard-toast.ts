import { render } from 'lit-html'
import { selectElement, writeAttribute, writeClass, writeText } from '../../../ui/elements'
import { addMarkup } from '../../../ui/late-screen'
import { wireToastGestures } from '../../../ui/overlays/toast-gestures'
import { homeAvatarHtml } from '../../../ui/pictures/avatar'
import { formatClock } from '../../../ui/text/dates'
import './guard-toast.css'
import markup from './guard-toast.html?raw'

const SHOWN_MS = 6000

/** The banner with which the guard drops in, above every page. */
export const createGuardToast = () => {
  addMarkup(markup)
  const toast = selectElement('#guard-toast')!
  let guardToastTimer: ReturnType<typeof setTimeout> | undefined

  const closeGuardToast = () => {
    clearTimeout(guardToastTimer)
    writeClass(toast, 'show', false)
  }

  const showGuardToast = (name: string, avatar: string, sub: string, text: string) => {
    closeGuardToast()
    render(homeAvatarHtml(avatar, name, true), selectElement('#guard-toast-avatar')!)
    writeText('guard-toast-name', name)
    writeText('guard-toast-sub', sub)
    writeText('guard-toast-time', formatClock(Date.now()))
    writeText('guard-toast-text', text)
    writeAttribute(toast, 'aria-expanded', 'false')
    void toast.offsetHeight // laid out hidden, so that it slides in
    writeClass(toast, 'show', true)
    guardToastTimer = setTimeout(closeGuardToast, SHOWN_MS)
  }

  wireToastGestures(toast, closeGuardToast)
  toast.addEventListener('keydown', ({ key }) => {
    if (key === 'Enter' || key === ' ') closeGuardToast()
  })
  return showGuardToast
}
