import type { Runtime } from '#src/runtime/runtime'
import type { StickerOrder } from '../types'
import { getSelfLook } from './self-look'

// Their code is loaded at its first use.
const changes = () => import('./library-changes')
const uses = () => import('./library-uses')

export const createLibraryMembers = (rt: Runtime) => ({
  getSelfLook: (roleId?: string) => getSelfLook(rt, roleId),
  getImageLibrary: rt.imageLibrary.getImageLibrary,
  libraryImageData: rt.imageLibrary.libraryImageData,
  setSelfLookAllowed: async (roleId: string | undefined, allowed: boolean) =>
    (await changes()).setSelfLookAllowed(rt, roleId, allowed),
  clearSelfBg: async (roleId?: string) => (await changes()).clearSelfBg(rt, roleId),
  restoreSelfAvatar: async (roleId?: string) => (await changes()).restoreSelfAvatar(rt, roleId),
  addLookGalleryImages: async (roleId: string | undefined, images: string[]) =>
    (await changes()).addLookGalleryImages(rt, roleId, images),
  removeLookGalleryImage: async (roleId: string | undefined, galleryId: string) =>
    (await changes()).removeLookGalleryImage(rt, roleId, galleryId),
  setLookGalleryNote: async (roleId: string | undefined, galleryId: string, note: string) =>
    (await changes()).setLookGalleryNote(rt, roleId, galleryId, note),
  setLibraryImageNote: async (roleId: string, imageId: string, note: string) =>
    (await changes()).setLibraryImageNote(rt, roleId, imageId, note),
  removeLibraryImage: async (roleId: string, imageId: string) =>
    (await changes()).removeLibraryImage(rt, roleId, imageId),
  saveLibrarySticker: async (roleId: string, imageId: string) => (await uses()).saveLibrarySticker(rt, roleId, imageId),
  setLibraryBackground: async (roleId: string, imageId: string) =>
    (await uses()).setLibraryBackground(rt, roleId, imageId),
  getLibraryJournalTargets: async (roleId?: string) => (await uses()).getLibraryJournalTargets(rt, roleId),
  addLibraryJournalSticker: async (roleId: string, order: StickerOrder) =>
    (await uses()).addLibraryJournalSticker(rt, roleId, order),
})
