import { html, render } from 'lit-html'
import { drawOnce, writeAttribute, writeClass } from '../elements'
import { icon } from '../icons/icon'
import { homeAvatarHtml } from '../pictures/avatar'
import { formatClock } from '../text/dates'
import './role-banner.css'
import { wireToastGestures } from './toast-gestures'

const SHOWN_MS = 6000

/** The banner with which a role drops in, above every page. `closed` hears when it has gone by time or by hand. */
export const createRoleBanner = (id: string, closed?: () => void) => {
  const frame = drawOnce(
    html`<div class="over-page role-banner" id=${id} role="button" tabindex="0" aria-live="polite"></div>`,
  )
  const banner = document.body.appendChild(frame.querySelector('div')!)
  let timer: ReturnType<typeof setTimeout> | undefined

  const hide = () => {
    clearTimeout(timer)
    writeClass(banner, 'show', false)
  }

  const close = () => {
    hide()
    closed?.()
  }

  const show = (name: string, avatar: string, sub: string, text: string) => {
    hide()
    render(
      html`
        <span class="role-banner-face" aria-hidden="true">${homeAvatarHtml(avatar, name, true)}</span>
        <span class="role-banner-words">
          <span class="role-banner-head">
            <b class="cut" id="${id}-name">${name}</b>
            <span class="cut">${sub}</span>
            <time class="figures">${formatClock(Date.now())}</time>
          </span>
          <span class="role-banner-text" id="${id}-text">${text}</span>
        </span>
        ${icon('down')}
      `,
      banner,
    )
    writeAttribute(banner, 'aria-expanded', 'false')
    void banner.offsetHeight // laid out hidden, so that it slides in
    writeClass(banner, 'show', true)
    timer = setTimeout(close, SHOWN_MS)
  }

  wireToastGestures(banner, close)
  return { banner, show, close }
}
