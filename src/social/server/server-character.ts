import { MINOR_RULE } from '#src/relations/minors/minor-rules'
import { shortText } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { filterPublicPersona } from '../privacy/privacy-rules'
import type { ServerCharacterPayload } from '../types'
import { MAX_AVATAR_CHARS } from './reply-rules'
import { withShownUserName } from './shown-name'

const MAX_PERSONA_CHARS = 8000

const shrinkServerAvatar = (rt: Runtime, image: string): Promise<string> =>
  rt.phone.scaleImage(image, { maxSide: 40, square: 'middle', quality: 0.65 }).catch(() => {
    throw new Error('无法读取角色头像')
  })

export const fitServerAvatar = async (rt: Runtime, avatar: string): Promise<string> =>
  avatar.length > MAX_AVATAR_CHARS ? shrinkServerAvatar(rt, avatar) : avatar

export const prepareServerCharacter = async (rt: Runtime, roleId: string): Promise<ServerCharacterPayload> => {
  const character = rt.roles.findRole(roleId)?.character
  if (!character) throw new Error('未找到本地角色')
  // The server lets the role speak to other people from this text alone, without any prompt or check of ours.
  const rule = rt.roles.isWithMinor(roleId) ? `\n\n${MINOR_RULE}` : ''
  if (!rule) await rt.adultPersonas.note(roleId)
  const avatar = await fitServerAvatar(rt, character.avatar)
  const name = shortText(character.name, 80) || '未命名角色'
  if (avatar.length > MAX_AVATAR_CHARS) throw new Error('角色头像过大，请重新选择头像')
  const persona = await withShownUserName(rt, filterPublicPersona(character.prompt).text)
  return {
    name,
    avatar: avatar || null,
    // Without any, the role would be nobody there.
    persona: shortText(persona || name, MAX_PERSONA_CHARS - rule.length) + rule,
  }
}
