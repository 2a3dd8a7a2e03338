import type { PromptContext, PromptRows } from '#src/agent/prompt/prompt-row-rules'
import type { ChatMessage } from '#src/agent/types'
import {
  findLookImage,
  hasLookMarkers,
  type LookImage,
  type LookMarker,
  lookImagesPrompt,
  lookRulesPrompt,
  parseLookMarkers,
  stripLookMarkers,
} from '#src/chat/text/look-marker-rules'
import { deepClone } from '#src/runtime/basics/clone-rules'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'
import type { RoleProfile } from '#src/runtime/types'
import type { SelfLook, WornPicture } from '../types'
import { allowsSelfLook } from './library-rules'

const SCANNED_MESSAGES = 40
const AVATAR_SIZE = { maxSide: 512, quality: 0.86 }

const CHANGES = {
  bg: { thing: '你们的聊天背景', label: '换了聊天背景' },
  avatar: { thing: '你的头像', label: '换了头像' },
}

export const getSelfLook = (rt: Runtime, roleId = rt.roles.activeRoleId()): SelfLook | null => {
  const character = rt.roles.findRole(roleId)?.character
  if (!character) return null
  const { selfBg = null, selfAvatar } = character
  const images = rt.imageLibrary.roleLibraryImages(roleId)
  const look: SelfLook = {
    allowed: allowsSelfLook(character),
    selfBg,
    selfAvatar: null,
    gallery: images.filter(({ source }) => source === 'gallery'),
    images,
  }
  if (selfAvatar) {
    const { originalAvatar, ...worn } = selfAvatar
    look.selfAvatar = { ...worn, hasOriginal: Boolean(originalAvatar) }
  }
  return deepClone(look)
}

export const createSelfLookRows = (rt: Runtime): PromptRows => {
  const canChangeSelfLook = ({ role, ownChat }: PromptContext) =>
    rt.phone.platform === 'ios' && ownChat && allowsSelfLook(role.character)
  return {
    lookRules: (context) => (canChangeSelfLook(context) ? lookRulesPrompt() : ''),
    lookImages(context) {
      if (!canChangeSelfLook(context)) return ''
      const { id, character } = context.role
      const list = rt.imageLibrary.roleLibraryImages(id)
      /** With each new picture the codes move on; the chat still tells of the change by the old one. */
      const asListed = (worn?: WornPicture | null) => {
        if (!worn) return worn
        const code = list.find(({ image }) => image === worn.image)?.code ?? '一张更早的图'
        return { code: code === worn.code ? code : `${code}（换上时是 ${worn.code}）` }
      }
      return lookImagesPrompt({
        list,
        selfBg: asListed(character.selfBg),
        selfAvatar: asListed(character.selfAvatar),
        userName: context.userName || undefined,
      })
    },
  }
}

const applySelfAvatarImage = async (rt: Runtime, roleId: string, { image, setAt }: WornPicture): Promise<void> => {
  const whole = await rt.chatMedia.loadChatMedia(image)
  if (!whole) throw new Error('图片读取失败')
  const avatar = await rt.phone.scaleImage(whole, AVATAR_SIZE).catch(() => whole)
  // A later change wins, and so does the user's taking it back.
  const wanted = rt.roles.findRole(roleId)?.character.selfAvatar
  if (wanted?.setAt !== setAt || wanted.image !== image) return
  rt.roles.patchCharacter(roleId, { avatar })
  await rt.records.persistSettings()
}

/** Makes one change, and answers the line that tells of it. */
const lookChangeEvent = (
  rt: Runtime,
  { id: roleId, character }: RoleProfile,
  kind: LookMarker['kind'],
  { code, source, image }: LookImage,
  reply: ChatMessage,
): ChatMessage => {
  const worn = { code, source, image, setAt: rt.phone.clock.now() }
  if (kind === 'bg') rt.roles.patchCharacter(roleId, { selfBg: worn })
  else {
    const originalAvatar = character.selfAvatar?.originalAvatar ?? character.avatar
    rt.roles.patchCharacter(roleId, { selfAvatar: { ...worn, originalAvatar } })
    void logFailure('[self-look] 换头像失败', () => applySelfAvatarImage(rt, roleId, worn))
  }
  return {
    id: rt.newId(),
    conversationId: reply.conversationId,
    characterId: roleId,
    role: 'user',
    event: true,
    content: `（这是一条系统事件，不是用户说的话：你刚刚把${CHANGES[kind].thing}换成了图片 ${code}。）`,
    eventLabel: `${character.name.trim() || 'TA'} ${CHANGES[kind].label}`,
    lookChange: { kind, code, image },
    createdAt: (reply.createdAt || worn.setAt) + 1,
  }
}

/** Of each kind the last marker counts that names a picture. */
const applyMarkersOf = (rt: Runtime, reply: ChatMessage): ChatMessage[] => {
  const role = rt.roles.findRole(reply.characterId)
  if (!role || !allowsSelfLook(role.character)) return []
  const offered = rt.imageLibrary.roleLibraryImages(role.id)
  const markers = parseLookMarkers(reply.content)
  return (['bg', 'avatar'] as const).flatMap((kind) => {
    const image = markers.flatMap((one) => (one.kind === kind && findLookImage(offered, one.code)) || []).pop()
    return image ? [lookChangeEvent(rt, role, kind, image, reply)] : []
  })
}

/** The newest of these replies lose their markers, and what those ask for is done. */
const applyMarkersAmong = (rt: Runtime, messages: readonly ChatMessage[]): void => {
  // The oldest first, so that of two replies the newer has the last word.
  for (const reply of messages.slice(-SCANNED_MESSAGES)) {
    if (reply.role !== 'assistant' || reply.selfLookDone || !hasLookMarkers(reply.content)) continue
    rt.messages.update(
      (message) => message === reply,
      ({ content, voiceFollowup }) => ({
        content: stripLookMarkers(content),
        ...(voiceFollowup && { voiceFollowup: stripLookMarkers(voiceFollowup) }),
        selfLookDone: true,
      }),
    )
    const events = applyMarkersOf(rt, reply)
    for (const event of events.reverse()) rt.messages.insertAfterMessage(reply.conversationId, reply.id, event)
    if (events.length) void logFailure('[self-look]', rt.records.persistSettings)
  }
}

/** On the iPhone, before each save. */
export const applySelfLookMarkers = (rt: Runtime): void => {
  if (rt.phone.platform === 'ios') applyMarkersAmong(rt, rt.records.db().messages)
}

/** A reply that was written anew takes the old one's place, which may lie far behind the messages of other chats. */
export const applyMarkersOfRewrittenChat = (rt: Runtime, roleId: string): void => {
  const chat = rt.phone.platform === 'ios' && rt.conversations.latestConversation(roleId)
  if (chat) applyMarkersAmong(rt, rt.conversations.conversationMessages(chat.id))
}
