import { base64ToBytes } from '#src/runtime/storage/text-rules'

const PICTURE_START = /^data:(image\/\w+);base64,/

/** The picture that lies in a data URL. Nothing for any other text. */
export const pictureBlob = (source: string): Blob | undefined => {
  const [start, type] = source.slice(0, 40).match(PICTURE_START) ?? []
  try {
    return start ? new Blob([base64ToBytes(source.slice(start.length))], { type }) : undefined
  } catch {
    return undefined
  }
}
