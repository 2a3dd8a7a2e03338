import { exchangeTexts } from '#src/runtime/basics/exchange-rules'
import { CHAT_MEDIA_DIR, isMediaPath } from '#src/runtime/storage/media/media-rules'

const isStoredMedia = (text: string): boolean => text.startsWith(`${CHAT_MEDIA_DIR}/`) && isMediaPath(text)

/** Every path of a picture or voice in the value, and every one that lies in it itself. */
export const mediaIn = (value: unknown): Set<string> => {
  const found = new Set<string>()
  exchangeTexts(value, (text) => {
    if (text.startsWith('data:') || isStoredMedia(text)) found.add(text)
    return text
  })
  return found
}

/** Texts that are no pictures, whatever they say: words, and links that only a tap opens. */
const READ_ONLY = ['content', 'text', 'title', 'prompt', 'url', 'link']

const decoded = (address: string): string =>
  address.replace(/%([\da-f]{2})/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))

/**
 * What a page would fetch from elsewhere if it stood there as a picture. Browsers overlook blanks in addresses, and the
 * phone's shell has a path of its own for other hosts.
 */
const isForeignAddress = (text: string): boolean =>
  !text.startsWith('data:') && /^(?:https?:|[\\/]{2})|_capacitor_http/i.test(decoded(text.replace(/[^!-\uffff]/g, '')))

/** Whoever made the file would hear of every start that shows such a picture. */
export const withoutForeignPictures = <T>(value: T): T =>
  exchangeTexts(value, (text, field) => (!READ_ONLY.includes(field) && isForeignAddress(text) ? '' : text))
