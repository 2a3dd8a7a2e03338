import { agent } from '#src/ui/agent'
import { hideOverlay } from '#src/ui/overlays/overlays'
import { openPhotoPicker, PHOTO_PICKER } from './photo-picker'
import { PHOTO_KINDS, type PhotoKind, readFloralPhoto } from './photo-store'

export interface FloralPhotos {
  /** The address of the active role's own photo; empty when it has none. */
  get(kind: PhotoKind): string
  open(kind: PhotoKind): void
  /** Lets go of the photos of a role that is no longer the active one, and fetches those of the new one. */
  followRole(): void
  dispose(): void
}

export const createFloralPhotoStore = (changed: () => void): FloralPhotos => {
  let owner: string | undefined
  let generation = 0
  let addresses: string[] = []

  const replace = (photos: unknown[]) => {
    for (const address of addresses) URL.revokeObjectURL(address)
    addresses = photos.map((photo) => (photo instanceof Blob ? URL.createObjectURL(photo) : ''))
  }

  /** What cannot be read leaves the avatar in its place. */
  const load = async () => {
    const [mine, roleId] = [++generation, owner]
    if (roleId === undefined) return
    const photos = await Promise.all(PHOTO_KINDS.map((kind) => readFloralPhoto(roleId, kind).catch(() => null)))
    if (mine !== generation) return
    replace(photos)
    changed()
  }

  const handTo = (roleId: string | undefined) => {
    if (roleId === owner) return
    owner = roleId
    hideOverlay(PHOTO_PICKER)
    replace([])
    void load()
  }

  return {
    get: (kind) => addresses[PHOTO_KINDS.indexOf(kind)] ?? '',
    open: (kind) => openPhotoPicker(owner ?? '', kind, load),
    followRole: () => handTo(agent().getSettings().activeProfileId),
    dispose: () => handTo(undefined),
  }
}
