import { base64ToBytes } from '../../../runtime/storage/text-rules'

/** The picture that lies in the text itself. Nothing for any other text. */
export const wallpaperBlob = (source: string): Blob | undefined => {
  const [start, type] = source.slice(0, 40).match(/^data:(image\/\w+);base64,/) ?? []
  try {
    return start ? new Blob([base64ToBytes(source.slice(start.length))], { type }) : undefined
  } catch {
    return undefined
  }
}
