import { LOOK_NOTE_MAX, lookNoteOf } from '#src/chat/text/look-marker-rules'
import { saveOrUndo } from '#src/runtime/basics/save-or-undo'
import { cutText } from '#src/runtime/basics/text-rules'
import type { Runtime } from '#src/runtime/runtime'
import { isImageDataUrl } from '#src/runtime/storage/media/media-rules'
import type { Character } from '#src/runtime/types'
import type { LookGalleryEntry } from '../types'
import { chatItemId, LOOK_GALLERY_MAX, requireGalleryRoom } from './library-rules'
import { getSelfLook } from './self-look'

const characterOf = (rt: Runtime, roleId?: string): Character => rt.roles.requireRole(roleId).character

const galleryOf = (rt: Runtime, roleId?: string): LookGalleryEntry[] => characterOf(rt, roleId).lookGallery ?? []

/** Saves the change, and answers how the role looks then. */
const changeLook = async (rt: Runtime, roleId: string | undefined, patch: Partial<Character>) => {
  const { id, character } = rt.roles.requireRole(roleId)
  const before = Object.fromEntries(Object.keys(patch).map((field) => [field, character[field as keyof Character]]))
  rt.roles.patchCharacter(id, patch)
  await saveOrUndo(rt.records.persistSettings(), () => rt.roles.patchCharacter(id, before))
  return getSelfLook(rt, id)
}

export const setSelfLookAllowed = (rt: Runtime, roleId: string | undefined, allowed: boolean) =>
  changeLook(rt, roleId, { selfLookAllowed: allowed })

export const clearSelfBg = (rt: Runtime, roleId?: string) => changeLook(rt, roleId, { selfBg: null })

export const restoreSelfAvatar = (rt: Runtime, roleId?: string) => {
  const { selfAvatar } = characterOf(rt, roleId)
  return changeLook(rt, roleId, selfAvatar ? { avatar: selfAvatar.originalAvatar, selfAvatar: null } : {})
}

export const addLookGalleryImages = async (rt: Runtime, given: string | undefined, images: string[]) => {
  const roleId = rt.roles.requireRole(given).id
  requireGalleryRoom(galleryOf(rt, roleId).length, images.length)
  const added: LookGalleryEntry[] = []
  for (const data of images.filter(isImageDataUrl)) {
    const image = await rt.chatMedia.storeChatMedia(data)
    added.push({ id: rt.newId(), image, note: '', addedAt: rt.phone.clock.now() })
    // Others may have added while the file was written.
    if (galleryOf(rt, roleId).length + added.length > LOOK_GALLERY_MAX) throw new Error('图库最多保存 60 张上传图片')
  }
  return changeLook(rt, roleId, { lookGallery: [...galleryOf(rt, roleId), ...added] })
}

export const removeLookGalleryImage = (rt: Runtime, roleId: string | undefined, galleryId: string) =>
  changeLook(rt, roleId, { lookGallery: galleryOf(rt, roleId).filter(({ id }) => id !== galleryId) })

export const setLookGalleryNote = (rt: Runtime, roleId: string | undefined, galleryId: string, note: string) =>
  changeLook(rt, roleId, {
    lookGallery: galleryOf(rt, roleId).map((one) => (one.id === galleryId ? { ...one, note: lookNoteOf(note) } : one)),
  })

/** A message's words are not ours to change: its picture moves into the gallery, and takes the note there. */
export const setLibraryImageNote = async (rt: Runtime, roleId: string, imageId: string, note: string) => {
  const { galleryId, messageId, image } = rt.imageLibrary.findLibraryImage(roleId, imageId)
  if (galleryId) return setLookGalleryNote(rt, roleId, galleryId, note)
  const gallery = galleryOf(rt, roleId)
  if (gallery.length >= LOOK_GALLERY_MAX) throw new Error('图库已满60张，请先整理上传图片')
  const entry: LookGalleryEntry = {
    id: rt.newId(),
    image,
    note: cutText(note, LOOK_NOTE_MAX),
    addedAt: rt.phone.clock.now(),
    sourceMessageId: messageId,
  }
  await changeLook(rt, roleId, { lookGallery: [...gallery, entry] })
  return { ok: true }
}

/** The file stays: messages, backgrounds and stickers may point at it. */
export const removeLibraryImage = async (rt: Runtime, roleId: string, imageId: string) => {
  const { id, galleryId, image } = rt.imageLibrary.findLibraryImage(roleId, imageId)
  const role = rt.roles.requireRole(roleId)
  const sentAs = rt.imageLibrary.sentPictures(role).filter((message) => message.image === image)
  await changeLook(rt, roleId, {
    lookGallery: galleryOf(rt, roleId).filter((entry) => entry.id !== galleryId),
    libraryHiddenIds: [...new Set([...(role.character.libraryHiddenIds ?? []), ...sentAs.map(chatItemId), id])],
  })
  return { ok: true }
}
