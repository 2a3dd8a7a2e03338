// A wallpaper of megabytes would hold the page up while the phone slides in: here it is made a light one.
import type { SampledGrid } from '#src/looks/sampled-grid-rules'
import { pictureBlob } from '#src/ui/pictures/picture-blob'
import { gridOf } from '#src/ui/pictures/sample-grid'

export interface Lightened {
  picture: Blob
  grid: SampledGrid
}

const LONGEST_SIDE = 2048

const lighten = async (source: string): Promise<Lightened> => {
  const bitmap = await createImageBitmap(pictureBlob(source)!)
  const scale = Math.min(1, LONGEST_SIDE / Math.max(bitmap.width, bitmap.height))
  const canvas = new OffscreenCanvas(Math.ceil(bitmap.width * scale), Math.ceil(bitmap.height * scale))
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  context.imageSmoothingQuality = 'high'
  context.drawImage(bitmap, 0, 0, canvas.width, canvas.height)
  return {
    picture: await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.86 }),
    grid: gridOf(bitmap, bitmap.width, bitmap.height),
  }
}

self.onmessage = async ({ data }: MessageEvent<string>) => self.postMessage(await lighten(data).catch(() => null))
