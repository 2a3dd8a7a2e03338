import { html, nothing, render } from 'lit-html'
import { findRole } from '#src/ui/agent'
import { writeAttribute } from '#src/ui/elements'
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
  document.querySelector('#vemo-home')!.append(banner)

  return (offer: DesignOffer | null): void => {
    writeAttribute(banner, 'hidden', offer ? null : '')
    const { avatar = '' } = findRole(offer?.characterId)?.character ?? {}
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
