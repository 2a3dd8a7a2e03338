import type { Settings } from '#src/runtime/types'
import { displayNameOf } from '../server/reply-rules'
import type { ServerGroup, ServerGroupCharacter } from '../types'

const isWallpaper = (picture: string): boolean =>
  picture.length <= 2_500_000 && /^data:image\/(jpeg|png|webp);base64,[A-Za-z0-9+/=]+$/.test(picture)

export const socialLook = (settings: Pick<Settings, 'socialBackground' | 'socialGlassTone'>) => {
  const picture = settings.socialBackground ?? ''
  const background = isWallpaper(picture) ? picture : ''
  const tone = settings.socialGlassTone === 'light' ? 'light' : 'dark'
  return { background, tone, mode: background ? tone : 'theme' } as const
}

export const ownerNote = ({ members }: ServerGroup, character: ServerGroupCharacter): string =>
  `${displayNameOf(members.find(({ userId }) => userId === character.userId))} 的角色`

export const mentionCandidates = (group: ServerGroup, query: string) =>
  [
    ...group.characters.map((character) => ({
      character,
      name: character.name.trim(),
      note: ownerNote(group, character),
    })),
    ...group.members.map((member) => ({ member, name: displayNameOf(member, ''), note: '群成员' })),
  ]
    .filter(({ name }) => name !== '' && name.toLowerCase().includes(query.toLowerCase()))
    .slice(0, 8)
