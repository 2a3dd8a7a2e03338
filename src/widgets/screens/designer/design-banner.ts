import { html, nothing, render } from 'lit-html'
import { findRole } from '#src/ui/agent'
import { selectElement, writeAttribute, writeStyle } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import './design-banner.css'

export interface DesignOffer {
  /** Who has changed the home. The role may be gone since. */
  characterId: string
  name: string
  text: string
  undo(): void
  close(): void
}

/** Names on the home what a role has changed there, with the way back. */
export const createDesignBanner = () => {
  const banner = Object.assign(document.createElement('div'), { className: 'over-page ew-agent-banner', hidden: true })
  banner.setAttribute('role', 'status')
  const home = selectElement('#vemo-home')!
  home.append(banner)
  // The pages get as much more room at their end, or it would lie on the very widgets that it speaks of.
  const makeRoom = () => writeStyle(home, '--ew-banner', `${banner.offsetHeight}px`)
  if (window.ResizeObserver) new ResizeObserver(makeRoom).observe(banner)

  return (offer: DesignOffer | null): void => {
    writeAttribute(banner, 'hidden', offer ? null : '')
    const avatar = findRole(offer?.characterId)?.character.avatar ?? ''
    render(
      offer
        ? html`
            ${homeAvatarHtml(avatar, offer.name)}
            <span class="text">${offer.text}</span>
            <button class="button slim" @click=${offer.undo}>撤销</button>
            <button class="icon-button" aria-label="关闭" @click=${offer.close}>${icon('close')}</button>
          `
        : nothing,
      banner,
    )
  }
}
