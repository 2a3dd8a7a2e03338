import type { ChatMessage } from '#src/agent/types'
import type { LookImage } from '#src/chat/text/look-marker-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import type { Character } from '#src/runtime/types'
import type { ImageLibraryItem, LookGalleryEntry } from '../types'

export const LOOK_GALLERY_MAX = 60

export const allowsSelfLook = ({ selfLookAllowed }: Character): boolean => selfLookAllowed !== false

export const chatItemId = ({ id }: ChatMessage): string => `c:${id}`

export const requireGalleryRoom = (held: number, coming: number): void => {
  if (held + coming > LOOK_GALLERY_MAX) throw new Error(`图库还可以上传 ${Math.max(0, LOOK_GALLERY_MAX - held)} 张图片`)
}

/** The gallery in its order, then what the user has sent, the newest first. A picture that is in both shows once. */
export const buildImageLibrary = (
  gallery: LookGalleryEntry[],
  sent: ChatMessage[],
  lookImages: LookImage[],
): ImageLibraryItem[] => {
  const codeOf = (image: string) => lookImages.find((one) => one.image === image)?.code ?? ''
  const items = gallery
    .filter(({ image }) => image)
    .map(
      ({ id, image, note, addedAt, sourceMessageId }): ImageLibraryItem => ({
        id: `g:${id}`,
        galleryId: id,
        image,
        source: sourceMessageId ? 'chat' : 'upload',
        note,
        createdAt: addedAt,
        code: codeOf(image),
      }),
    )
  const listed = new Set(items.map(({ image }) => image))
  for (const message of [...sent].sort((one, other) => other.createdAt - one.createdAt)) {
    const { id: messageId, image = '', content, createdAt } = message
    if (listed.has(image)) continue
    listed.add(image)
    const note = cutText(content, 80)
    items.push({ id: chatItemId(message), messageId, image, source: 'chat', note, createdAt, code: codeOf(image) })
  }
  return items
}
