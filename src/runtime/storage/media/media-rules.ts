export const CHAT_MEDIA_DIR = 'vemo-chat-images'

/** A pattern for the path of a stored picture or voice. */
export const MEDIA_PATH = `${CHAT_MEDIA_DIR}/\\w[\\w.-]*`

/** Longer pictures leave the records. */
const INLINE_CHARS = 10_240

export const isImageDataUrl = (value?: string): boolean => /^data:image\//.test(value ?? '')
export const isAudioDataUrl = (value?: string): boolean => /^data:audio\//.test(value ?? '')
export const isLongImage = (value: string): boolean => value.length > INLINE_CHARS && isImageDataUrl(value)
export const isLongMedia = (value: string): boolean =>
  value.length > INLINE_CHARS && (isImageDataUrl(value) || isAudioDataUrl(value))

/** An imported record may name any file of the app, its stored texts too. */
export const isMediaPath = (path: string): boolean => new RegExp(`^${MEDIA_PATH}$`).test(path)

const KINDS = [
  { header: /png/, extension: 'png', type: 'image/png' },
  { header: /webp/, extension: 'webp', type: 'image/webp' },
  { header: /mpeg|mp3/, extension: 'mp3', type: 'audio/mpeg' },
  { header: /wav/, extension: 'wav', type: 'audio/wav' },
  { header: /aac/, extension: 'aac', type: 'audio/aac' },
  { header: /ogg/, extension: 'ogg', type: 'audio/ogg' },
  { header: /audio\//, extension: 'mp3', type: 'audio/mpeg' },
]

export const mediaExtension = (header: string): string =>
  KINDS.find((kind) => kind.header.test(header))?.extension ?? 'jpg'

export const mediaTypeOf = (path: string): string =>
  KINDS.find(({ extension }) => path.endsWith(`.${extension}`))?.type ?? 'image/jpeg'
