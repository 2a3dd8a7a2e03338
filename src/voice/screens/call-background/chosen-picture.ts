import { agent } from '#src/ui/agent'
import { showToast } from '#src/ui/overlays/toast'
import { loadImage } from '#src/ui/pictures/sample-grid'
import {
  type CallBackgroundStyle,
  coveringPart,
  normalizeCallBgStyle,
  type Size,
} from '../../call-background/call-background-rules'
import { forgetPicture, storeBackground, storedStyleFor } from './stored-background'

/** Of a larger picture phones draw nothing, and say nothing either. */
const MOST_PIXELS = 16_384 ** 2
const WALLPAPER_SIDE = 1280

export const releasePicture = (picture?: HTMLImageElement): void => picture && URL.revokeObjectURL(picture.src)

/** It holds a temporary address until it is released. */
export const openPicture = async (file: File): Promise<HTMLImageElement> => {
  const url = URL.createObjectURL(file)
  const picture = await loadImage(url).catch(() => undefined)
  const pixels = picture ? picture.naturalWidth * picture.naturalHeight : 0
  if (picture && pixels && pixels <= MOST_PIXELS) return picture
  URL.revokeObjectURL(url)
  throw new Error(pixels ? '图片太大了，换一张试试' : '图片读取失败')
}

/** The part that covers the frame at that position, as a JPEG data URL of the frame's size. */
export const renderCallBgImage = (picture: HTMLImageElement, frame: Size, px?: number, py?: number): string => {
  try {
    const part = coveringPart({ width: picture.naturalWidth, height: picture.naturalHeight }, frame, px, py)
    const canvas = Object.assign(document.createElement('canvas'), frame)
    const context = canvas.getContext('2d')!
    context.imageSmoothingQuality = 'high'
    context.drawImage(picture, part.x, part.y, part.width, part.height, 0, 0, frame.width, frame.height)
    const jpeg = canvas.toDataURL('image/jpeg', 0.82)
    if (jpeg.startsWith('data:image/')) return jpeg
  } catch (error) {
    console.warn('[call-bg]', error)
  }
  throw new Error('图片处理失败')
}

const storeWallpaper = (roleId: string, mode: CallBackgroundStyle['mode'], picture = ''): void => {
  const style = normalizeCallBgStyle(storedStyleFor(roleId))
  storeBackground(roleId, { ...style, mode, px: 0.5, py: 0.5, perCharacter: true }, picture)
}

/** The short way of the morning call's settings: the middle of the picture, for the active role. */
export const saveCallWallpaper = async (file: File): Promise<void> => {
  const { activeProfileId } = agent().getSettings()
  const picture = await openPicture(file)
  const side = Math.min(picture.naturalWidth, picture.naturalHeight, WALLPAPER_SIDE)
  try {
    storeWallpaper(activeProfileId, 'custom', renderCallBgImage(picture, { width: side, height: side }))
  } finally {
    releasePicture(picture)
  }
  showToast('来电壁纸已保存')
}

export const resetCallWallpaper = (): void => {
  const { activeProfileId } = agent().getSettings()
  forgetPicture(activeProfileId)
  storeWallpaper(activeProfileId, 'default')
  showToast('已恢复默认（沿用聊天背景）')
}
