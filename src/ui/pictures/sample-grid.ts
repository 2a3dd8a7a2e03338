import { gridOfPixels, SAMPLE_GRID_WIDTH, type SampledGrid } from '#src/looks/sampled-grid-rules'

/** Each cell is looked at in so many points across and down. */
const POINTS = 4

/** A picture like a thread must not become a grid of a million cells. */
const MOST_ROWS = 256

export const loadImage = (url: string): Promise<HTMLImageElement> =>
  new Promise((resolve, reject) => {
    const image = new Image()
    // Decoded beside the main thread, where the web view can.
    image.onload = () =>
      void Promise.resolve(image.decode?.()).then(
        () => resolve(image),
        () => resolve(image),
      )
    image.onerror = () => reject(new Error('图片无法读取'))
    image.src = url
  })

/** Works in a worker too. */
export const gridOf = (image: CanvasImageSource, iw: number, ih: number): SampledGrid => {
  const w = SAMPLE_GRID_WIDTH
  const h = Math.min(MOST_ROWS, Math.max(1, Math.round((ih * w) / iw)))
  const blank = typeof document === 'undefined' ? new OffscreenCanvas(1, 1) : document.createElement('canvas')
  const canvas = Object.assign(blank, { width: w * POINTS, height: h * POINTS })
  const context = canvas.getContext('2d', { willReadFrequently: true }) as CanvasRenderingContext2D | null
  if (!context) throw new Error('图片无法处理')
  // Smoothing would turn fine black and white into grey.
  context.imageSmoothingEnabled = false
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  return gridOfPixels(context.getImageData(0, 0, canvas.width, canvas.height).data, { w, h, iw, ih }, POINTS)
}

/** A small copy of a picture, or of the one at that address. Fails when it cannot be decoded. */
export const sampleImageGrid = async (picture: Blob | string): Promise<SampledGrid> => {
  if (typeof picture === 'string') {
    const image = await loadImage(picture)
    return gridOf(image, image.naturalWidth, image.naturalHeight)
  }
  // A canvas decodes an image element once more, on the main thread; a bitmap it takes as it is.
  const bitmap = await window.createImageBitmap?.(picture).catch(() => undefined)
  const url = URL.createObjectURL(picture)
  try {
    return bitmap ? gridOf(bitmap, bitmap.width, bitmap.height) : await sampleImageGrid(url)
  } finally {
    bitmap?.close()
    URL.revokeObjectURL(url)
  }
}
