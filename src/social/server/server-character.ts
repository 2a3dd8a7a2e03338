import { MINOR_RULE } from '#src/relations/minors/minor-rules'
import { shortText } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { Character } from '#src/runtime/types'
import type { ServerCharacterPayload } from '../types'
import { MAX_AVATAR_CHARS } from './reply-rules'
import { withShownUserName } from './shown-name'
import { socialPath } from './social-wire'

const MAX_PERSONA_CHARS = 8000

const shrinkServerAvatar = (rt: Runtime, image: string): Promise<string> =>
  rt.phone.scaleImage(image, { maxSide: 40, square: 'middle', quality: 0.65 }).catch(() => {
    throw new Error('无法读取角色头像')
  })

export const fitServerAvatar = async (rt: Runtime, avatar: string): Promise<string> =>
  avatar.length > MAX_AVATAR_CHARS ? shrinkServerAvatar(rt, avatar) : avatar

/** What the server is to have of a role, before the picture is made small and the user's name is filled in. */
export interface ServerPersona {
  name: string
  avatar: string
  text: string
  rule: string
}

const faceOf = ({ name, avatar }: Character) => ({ name: shortText(name, 80) || '未命名角色', avatar })

const ruleFor = (rt: Runtime, roleId: string): string => (rt.roles.isWithMinor(roleId) ? `\n\n${MINOR_RULE}` : '')

/** The server lets the role speak to other people from this text alone, without any prompt or check of ours. */
export const serverPersonaOf = async (rt: Runtime, roleId: string): Promise<ServerPersona> => {
  const text = await rt.publicPersonas.textOf(roleId)
  const face = faceOf(rt.roles.requireRole(roleId).character)
  // Without any text, the role would be nobody there.
  return { ...face, text: text || face.name, rule: ruleFor(rt, roleId) }
}

const prepareServerCharacter = async (
  rt: Runtime,
  { name, text, rule, ...face }: ServerPersona,
): Promise<ServerCharacterPayload> => {
  const avatar = await fitServerAvatar(rt, face.avatar)
  if (avatar.length > MAX_AVATAR_CHARS) throw new Error('角色头像过大，请重新选择头像')
  const persona = await withShownUserName(rt, text)
  return {
    name,
    avatar: avatar || null,
    persona: shortText(persona, MAX_PERSONA_CHARS - rule.length) + rule,
  }
}

export const sendServerCharacter = async (
  rt: Runtime,
  roleId: string,
  send: (card: ServerCharacterPayload) => Promise<unknown>,
): Promise<void> => {
  if (!rt.roles.findRole(roleId)) throw new Error('未找到本地角色')
  const persona = await serverPersonaOf(rt, roleId)
  const card = await prepareServerCharacter(rt, persona)
  await rt.sentPersonas.noteSending(roleId, persona, () => {
    // After its leave from there, nothing may bring it back.
    rt.roles.requireRole(roleId)
    return send(card)
  })
}

/** A deleted role would go on answering there. Before the first wait all that is needed of it is taken. */
export const takeLeaveOfServer = async (rt: Runtime, roleId: string): Promise<void> => {
  const { character } = rt.roles.requireRole(roleId)
  const persona = { ...faceOf(character), text: 'TA 已经离开，不再说话。', rule: ruleFor(rt, roleId) }
  const servers = await rt.sentPersonas.serversWith(roleId)
  if (!rt.socialApi.configured() || !servers.includes(rt.socialApi.baseUrl())) return
  const card = await prepareServerCharacter(rt, persona)
  const send = () => rt.socialApi.request(socialPath`/v1/characters/${roleId}`, 'PUT', card)
  await rt.sentPersonas.noteSending(roleId, persona, send)
}
