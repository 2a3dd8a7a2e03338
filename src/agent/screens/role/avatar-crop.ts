const SIDE = 512

const load = (url: string): Promise<HTMLImageElement> =>
  new Promise((resolve, reject) => {
    const image = new Image()
    image.onload = () => resolve(image)
    image.onerror = reject
    image.src = url
  })

const drawSquare = (image: HTMLImageElement): string => {
  const { naturalWidth: width, naturalHeight: height } = image
  const side = Math.min(width, height)
  const canvas = document.createElement('canvas')
  canvas.width = SIDE
  canvas.height = SIDE
  const context = canvas.getContext('2d')!
  // JPEG knows no transparency and would turn it black.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, SIDE, SIDE)
  context.drawImage(image, (width - side) / 2, (height - side) / 2, side, side, 0, 0, SIDE, SIDE)
  return canvas.toDataURL('image/jpeg', 0.84)
}

/** The middle of the picture, small enough to be stored with the role. */
export const cropAvatarSquare = async (file: File): Promise<string> => {
  if (!file.type.startsWith('image/')) throw new Error('请选择图片文件')
  const url = URL.createObjectURL(file)
  try {
    return drawSquare(await load(url))
  } catch {
    throw new Error('这张图片无法读取')
  } finally {
    URL.revokeObjectURL(url)
  }
}
