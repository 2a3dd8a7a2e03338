import type { ImageSizeLimit } from '../phone'

const MOST_PIXELS = 16_384 ** 2

/** From three times as high as wide on. Some services refuse a picture that is higher. */
const LONG = { ratio: 3, width: 720, height: 6000 }

const load = (url: string): Promise<HTMLImageElement> =>
  new Promise((resolve, reject) => {
    const image = new Image()
    image.onload = () => resolve(image)
    image.onerror = () => reject(new Error('图片无法读取'))
    image.src = url
  })

const partOf = ({ naturalWidth: width, naturalHeight: height }: HTMLImageElement, square: ImageSizeLimit['square']) => {
  if (!square) return { x: 0, y: 0, width, height }
  const most = Math.min(width, height)
  const { x, y, side } = square === 'middle' ? { x: (width - most) / 2, y: (height - most) / 2, side: most } : square
  return { x, y, width: side, height: side }
}

export const scaleImage = async (
  dataUrl: string,
  { maxSide, maxHeight = maxSide, type = 'image/jpeg', quality, keepSmall, legible, ground, square }: ImageSizeLimit,
): Promise<string> => {
  const image = await load(dataUrl)
  // Web views draw nothing of such a picture, and say nothing either.
  if (image.naturalWidth * image.naturalHeight > MOST_PIXELS) throw new Error('图片太大')
  const { x, y, width, height } = partOf(image, square)
  const isLong = legible && height > LONG.ratio * width
  const fitting = isLong
    ? Math.min(LONG.width / width, LONG.height / height)
    : Math.min(maxSide / width, maxHeight / height)
  if (keepSmall && fitting >= 1) return dataUrl
  const scale = square ? fitting : Math.min(1, fitting)
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(width * scale))
  canvas.height = Math.max(1, Math.round(height * scale))
  const context = canvas.getContext('2d')
  if (!context) throw new Error('图片无法处理')
  const fill = ground ?? (type === 'image/jpeg' ? '#fff' : null)
  if (fill) {
    context.fillStyle = fill
    context.fillRect(0, 0, canvas.width, canvas.height)
  }
  context.drawImage(image, x, y, width, height, 0, 0, canvas.width, canvas.height)
  return canvas.toDataURL(type, quality)
}
