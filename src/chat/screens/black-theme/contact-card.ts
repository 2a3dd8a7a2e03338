import { render } from 'lit-html'
import { agent } from '#src/ui/agent'
import { selectElement, writeText } from '#src/ui/elements'
import { phone } from '#src/ui/phone'
import { avatarOf, homeAvatarHtml } from '#src/ui/pictures/avatar'

declare global {
  interface Window {
    /** For other screens, after they have changed the role or the theme. */
    refreshIMsgBlackContactCard?(): void
  }
}

const REFRESH_MS = 15_000
const DEFAULT_NUMBER = '188xxxx8888'

/** The contact above the chat in the black iMessage theme. */
export const refreshIMsgBlackContactCard = (): void => {
  const { character, imsgblackContactPhone = '' } = agent().getSettings()
  render(homeAvatarHtml(avatarOf(character), character.name.trim()), selectElement('#imsgblack-contact-avatar')!)
  writeText('imsgblack-contact-phone', imsgblackContactPhone.trim() || DEFAULT_NUMBER)
}

export const startContactCard = (): void => {
  window.refreshIMsgBlackContactCard = refreshIMsgBlackContactCard
  phone().events.on('morvik-settings-changed', refreshIMsgBlackContactCard)
  setInterval(() => {
    if (document.body.dataset.theme === 'imsgblack') refreshIMsgBlackContactCard()
  }, REFRESH_MS)
}
