import { html } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { agent } from '#src/ui/agent'
import { homeAvatarHtml, userPictureHtml } from '#src/ui/pictures/avatar'
import { DEPARTED_ROLE } from '../../moments/moment-rules'

/** Names and faces as they are now; read once for a drawing. */
export const readPeople = () => {
  const { profiles, character, userProfile } = agent().getSettings()
  const roles = new Map(profiles.map(({ id, character }) => [id, character]))
  const nameOf = (id: string, unknown: string): string =>
    id === 'user' ? character.userName.trim() || '你' : roles.get(id)?.name.trim() || unknown
  return {
    nameOf,
    /** A mirror and a comment carry their author's name; a moment of this phone does not. */
    momentAuthorName: ({ authorId, authorName }: { authorId: string; authorName?: string }) =>
      authorName || nameOf(authorId, roles.has(authorId) ? '未命名' : DEPARTED_ROLE),
    momentAvatarHtml: (id: string, name: string) =>
      id === 'user'
        ? html`<span class="avatar">${guard([userProfile.avatar, userProfile.name], () => userPictureHtml(userProfile))}</span>`
        : homeAvatarHtml(roles.get(id)?.avatar ?? '', name),
  }
}

export type People = ReturnType<typeof readPeople>
