import { textOf } from '#src/runtime/basics/value-rules'

export const PHONE_WALLPAPER_PRESETS = [
  { id: 'apple-blue', name: '苹果 · 蓝色', src: 'phone-wallpapers/apple-blue.jpg' },
  { id: 'apple-purple', name: '苹果 · 紫色', src: 'phone-wallpapers/apple-purple.jpg' },
  { id: 'apple-sonoma', name: '苹果 · Sonoma', src: 'phone-wallpapers/apple-sonoma.jpg' },
]

export const WALLPAPER_SIZE = { maxSide: 1200, quality: 0.86 }

const MOST_CHARACTERS = 5_000_000
const PICTURE_START = /^data:image\/(?:png|jpeg|webp);base64,/

export const isPresetWallpaper = (source: string): boolean => PHONE_WALLPAPER_PRESETS.some(({ src }) => src === source)

const isPicture = (source: string): boolean =>
  source.length <= MOST_CHARACTERS &&
  PICTURE_START.test(source) &&
  !/[^A-Za-z0-9+/=\s]/.test(source.slice(source.indexOf(',') + 1))

/** What may be stored: nothing, a preset, or a picture that lies in the text itself. */
export const checkPhoneWallpaper = (value: unknown): string => {
  const source = textOf(value)
  if (source && !isPresetWallpaper(source) && !isPicture(source)) throw new Error('请选择默认壁纸或上传图片')
  return source
}
