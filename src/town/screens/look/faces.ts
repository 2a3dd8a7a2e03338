import { homeAvatarHtml, userFaceHtml } from '#src/ui/pictures/avatar'

export interface TownPerson {
  id: string
  name: string
  avatar: string
}

const PICTURE = /^(?:data:image\/|https?:|capacitor:|blob:|assets\/|\/)/i

/** Somebody of the town, as a picture or the first character of their name. */
export const faceHtml = ({ id, name, avatar }: TownPerson) => {
  const picture = PICTURE.test(avatar) ? avatar : ''
  return id === 'user' && !picture ? userFaceHtml() : homeAvatarHtml(picture, name || '?')
}
