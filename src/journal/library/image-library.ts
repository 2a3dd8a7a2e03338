import type { ChatMessage, ToolContext } from '#src/agent/types'
import { findLookImage, type LookImage, listLookImages } from '#src/chat/text/look-marker-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { RoleProfile } from '#src/runtime/types'
import type { ImageLibraryItem } from '../types'
import { buildImageLibrary, chatItemId } from './library-rules'
import { createSentPictures } from './sent-pictures'

/** The pictures that the user has uploaded for a role or sent to it. Without an id, the role is the active one. */
export interface ImageLibrary {
  /** Fails outside the phone apps. */
  requireLibraryRole(roleId?: string): RoleProfile
  /** A tool uses pictures only in a chat of the role that it acts for. */
  requireTurnOfRole(context: ToolContext): void
  /** The user's messages with a picture, but for those taken out of the library. */
  sentPictures(role: RoleProfile): ChatMessage[]
  /** The pictures under the codes that the role knows them by; on every platform. */
  roleLibraryImages(roleId: string): LookImage[]
  getImageLibrary(roleId?: string): ImageLibraryItem[]
  findLibraryImage(roleId: string, idOrCode: string): ImageLibraryItem
  /** The picture as a data URL. */
  libraryImageData(roleId: string, idOrCode: string): Promise<string>
}

export const createImageLibrary = (rt: Runtime): ImageLibrary => {
  const picturesAmong = createSentPictures()

  const requireLibraryRole = (roleId?: string) => {
    if (rt.phone.platform === 'web') throw new Error('当前设备不支持角色图库')
    return rt.roles.requireRole(roleId)
  }

  const sentPictures = ({ id, character }: RoleProfile) => {
    const hidden = new Set(character.libraryHiddenIds)
    return picturesAmong(rt.records.db().messages).filter(
      (message) => message.characterId === id && !hidden.has(chatItemId(message)),
    )
  }

  const roleLibraryImages = (roleId: string) => {
    const role = rt.roles.requireRole(roleId)
    return listLookImages({ messages: sentPictures(role), gallery: role.character.lookGallery ?? [] })
  }

  const getImageLibrary = (roleId?: string) => {
    const role = requireLibraryRole(roleId)
    const chats = rt.records.db().conversations.filter(({ characterId }) => characterId === role.id)
    const chatIds = new Set(chats.map(({ id }) => id))
    const sent = sentPictures(role).filter(({ conversationId }) => chatIds.has(conversationId))
    return buildImageLibrary(role.character.lookGallery ?? [], sent, roleLibraryImages(role.id))
  }

  const findLibraryImage = (roleId: string, idOrCode: string) => {
    const items = getImageLibrary(roleId)
    // A picture may have several codes; its item carries only the first.
    const coded = findLookImage(roleLibraryImages(roleId), idOrCode)
    const item = items.find(({ id }) => id === idOrCode) ?? items.find(({ image }) => image === coded?.image)
    if (!item) throw new Error('这张图不在当前角色的图库里，请重新选择')
    return item
  }

  return {
    requireLibraryRole,
    requireTurnOfRole(context) {
      requireLibraryRole(context.roleId)
      rt.conversations.requireSameRole(context, '角色已切换，请在原角色的聊天里重试')
    },
    sentPictures,
    roleLibraryImages,
    getImageLibrary,
    findLibraryImage,
    async libraryImageData(roleId, idOrCode) {
      const data = await rt.chatMedia.loadChatMedia(findLibraryImage(roleId, idOrCode).image)
      if (!data) throw new Error('这张图片文件已不可用，请重新上传')
      return data
    },
  }
}
