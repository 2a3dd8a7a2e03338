import { html, nothing } from 'lit-html'
import { agent } from '../agent'
import { generatedAvatar } from './generated-avatar'

/** The app's own face, for a role that has neither a picture nor a name. */
const NAMELESS_AVATAR = '/assets/vemo-icon.png'

/** Empty where the first letter of the name stands in. */
export const avatarOf = ({ avatar, name }: { avatar: string; name: string }): string =>
  avatar || (name.trim() ? '' : NAMELESS_AVATAR)

/** The same name always has the same colour. */
const hueOf = (name: string): number => [...name].reduce((hue, sign) => (hue * 31 + sign.codePointAt(0)!) % 360, 0)

/** The round picture of a role in the lists of the home, or the first character of its name. */
export const homeAvatarHtml = (source: string, name: string, alive = false) => html`
  <span class="avatar home-avatar" style="--hue: ${hueOf(name)}"
    >${source ? html`<img src=${source} alt=${name} />` : ([...name][0] ?? 'V')}${alive ? html`<i class="alive"></i>` : nothing}</span
  >
`

/** A group's picture, or a character on a wash of the accent. */
export const groupAvatarHtml = (source: string | undefined, sign = '群') =>
  html`<span class="avatar home-avatar of-group">${source ? html`<img src=${source} alt="" />` : sign}</span>`

/** What fills the user's round face: their picture, or the one that is made from their name. */
export const userPictureHtml = (
  { avatar, name }: { avatar: string; name: string } = agent().getSettings().userProfile,
) => (avatar ? html`<img src=${avatar} alt=${name} />` : generatedAvatar(name.trim()))

/** The user, who has the same face on every screen. */
export const userFaceHtml = (alive = false) =>
  html`<span class="avatar home-avatar">${userPictureHtml()}${alive ? html`<i class="alive"></i>` : nothing}</span>`
