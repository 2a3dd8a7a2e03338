import type { ImageSizeLimit } from '#src/platform/phone'
import { phone } from '../phone'

/** Hands over what is chosen in a file field. The field is emptied, so that the same file can be chosen again. */
export const takeChosenFile = (field: HTMLInputElement, take: (file: File) => unknown): void => {
  const [file] = field.files ?? []
  field.value = ''
  if (file) void take(file)
}

export const onFileChosen = (field: HTMLInputElement, take: (file: File) => unknown): void =>
  field.addEventListener('change', () => takeChosenFile(field, take))

/** A chosen picture as a data URL within that limit. */
export const readPicture = async (file: Blob, limit: ImageSizeLimit, unreadable = '图片读取失败'): Promise<string> => {
  if (!file.type.startsWith('image/')) throw new Error('请选择图片文件')
  const url = URL.createObjectURL(file)
  try {
    return await phone().scaleImage(url, limit)
  } catch {
    throw new Error(unreadable)
  } finally {
    URL.revokeObjectURL(url)
  }
}

/** A picture small enough to be stored with a record; `maxSide` in pixels. */
export const imageToJpegDataUrl = (file: File, maxSide = 640): Promise<string> =>
  readPicture(file, { maxSide, quality: 0.82 })

/** Old web views have no `arrayBuffer` on a file. */
export const readFileBytes = (file: Blob): Promise<ArrayBuffer> => new Response(file).arrayBuffer()

/** Chinese text files that are not UTF-8 are in the older national encoding, or in what Windows calls Unicode. */
export const readTextFile = async (file: File): Promise<string> => {
  const bytes = await readFileBytes(file)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    const [first, second] = new Uint8Array(bytes)
    return new TextDecoder(first === 0xff && second === 0xfe ? 'utf-16le' : 'gb18030').decode(bytes)
  }
}
