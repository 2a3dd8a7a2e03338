import { agent } from '#src/ui/agent'
import { selectElement, writeAttribute, writeText } from '#src/ui/elements'
import { phone } from '#src/ui/phone'
import { DEFAULT_AVATAR } from '#src/ui/pictures/avatar'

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
  writeAttribute(selectElement('#imsgblack-contact-avatar')!, 'src', character.avatar || DEFAULT_AVATAR)
  writeText('imsgblack-contact-phone', imsgblackContactPhone.trim() || DEFAULT_NUMBER)
}

export const startContactCard = (): void => {
  window.refreshIMsgBlackContactCard = refreshIMsgBlackContactCard
  phone().events.on('morvik-settings-changed', refreshIMsgBlackContactCard)
  setInterval(() => {
    if (document.body.dataset.theme === 'imsgblack') refreshIMsgBlackContactCard()
  }, REFRESH_MS)
}
