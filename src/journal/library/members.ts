import type { Runtime } from '#src/runtime/runtime'
import { getSelfLook } from './self-look'

const changes = () => import('./library-changes')
const uses = () => import('./library-uses')

type Operation = (rt: Runtime, ...args: never[]) => unknown
type ArgumentsOf<Run> = Run extends (rt: Runtime, ...args: infer Args) => unknown ? Args : never

export const createLibraryMembers = (rt: Runtime) => {
  /** An operation whose code is loaded at its first use. */
  const late =
    <Name extends string, Module extends Record<Name, Operation>>(load: () => Promise<Module>, name: Name) =>
    async (...args: ArgumentsOf<Module[Name]>) =>
      (await (await load())[name](rt, ...(args as never[]))) as Awaited<ReturnType<Module[Name]>>

  return {
    getSelfLook: (roleId?: string) => getSelfLook(rt, roleId),
    getImageLibrary: rt.imageLibrary.getImageLibrary,
    libraryImageData: rt.imageLibrary.libraryImageData,
    setSelfLookAllowed: late(changes, 'setSelfLookAllowed'),
    clearSelfBg: late(changes, 'clearSelfBg'),
    restoreSelfAvatar: late(changes, 'restoreSelfAvatar'),
    addLookGalleryImages: late(changes, 'addLookGalleryImages'),
    removeLookGalleryImage: late(changes, 'removeLookGalleryImage'),
    setLookGalleryNote: late(changes, 'setLookGalleryNote'),
    setLibraryImageNote: late(changes, 'setLibraryImageNote'),
    removeLibraryImage: late(changes, 'removeLibraryImage'),
    saveLibrarySticker: late(uses, 'saveLibrarySticker'),
    setLibraryBackground: late(uses, 'setLibraryBackground'),
    getLibraryJournalTargets: late(uses, 'getLibraryJournalTargets'),
    addLibraryJournalSticker: late(uses, 'addLibraryJournalSticker'),
  }
}
