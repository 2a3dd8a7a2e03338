/*
 * Resolves the id of a picture to an address and fetches it as a non-empty blob with an image
 * type, or throws.
 */
import { agent } from '#src/ui/agent'
import { phone } from '#src/ui/phone'
import type { DesignImage } from '../../types'
import type { WidgetMediaStore } from '../host/host-types'

/**
 * Exactly one capital letter and then digits: `B12` is a code, while `b12` or `AB1` is looked up
 * among the media of the widgets.
 */
export const isImageCode = (id: string): boolean => /^[A-Z]\d+$/.test(id)

const addressOf = async (id: string, images: DesignImage[], media: WidgetMediaStore): Promise<string | null> => {
  if (!isImageCode(id)) return media.assetUrl(id)
  const named = images.find(({ code }) => code === id)
  if (!named) throw new Error('图片编号不存在')
  return agent().resolveChatImageUrl(named.image)
}

/** A picture of the role by its code, or one of the widgets by its id. */
export const fetchDesignImage = async (id: string, images: DesignImage[], media: WidgetMediaStore): Promise<Blob> => {
  const url = await addressOf(id, images, media)
  const answer = url
    ? await phone()
        .pageFetch(url)
        .catch(() => null)
    : null
  const blob = answer?.ok ? await answer.blob() : null
  // The body has been read by now, so the object URL can be freed; before the fetch it would lead
  // nowhere.
  if (url?.startsWith('blob:')) URL.revokeObjectURL(url)
  if (!blob?.size) throw new Error('图片读不到')
  // Bytes without an image type are labelled as JPEG. The slice covers the whole blob, so only the
  // type changes.
  return blob.type.startsWith('image/') ? blob : blob.slice(0, blob.size, 'image/jpeg')
}
