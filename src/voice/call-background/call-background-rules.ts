import { BLACK, blendOver, type Rgb, relativeLuminance, veilNeeded } from '#src/looks/color-rules'
import { clamp, numberOf, oneOf, recordOf } from '#src/runtime/basics/value-rules'

export interface CallBackgroundStyle {
  mode: 'default' | 'gradient' | 'custom'
  /** Both from 0 to 100. */
  blur: number
  dim: number
  /** Where the picture lies, from 0 to 1; 0.5 is the middle. */
  px: number
  py: number
  perCharacter: boolean
}

export interface Size {
  width: number
  height: number
}

export const CALL_GRADIENT = 'linear-gradient(175deg, #7f76a8 0%, #5b5580 42%, #33314c 78%, #211f33 100%)'
export const CALL_GREY = 'linear-gradient(180deg, #6e7379 0%, #53575d 45%, #37393e 100%)'

/** Where a role's background is stored; without a role, the one for all. */
export const callBgKeys = (platform: string, roleId?: string) => ({
  img: `vemo_call_bg_${roleId ?? (platform === 'android' ? 'android_global' : 'global')}`,
  style: `vemo_call_bg_style_${roleId ?? 'global'}`,
})

export const normalizeCallBgStyle = (stored: unknown, usualDim = 0): CallBackgroundStyle => {
  const { mode, blur, dim, px, py, perCharacter } = recordOf(stored)
  return {
    mode: oneOf(mode, ['gradient', 'custom'] as const) ?? 'default',
    blur: clamp(numberOf(blur), 0, 100),
    dim: clamp(numberOf(dim, usualDim), 0, 100),
    px: clamp(numberOf(px, 0.5), 0, 1),
    py: clamp(numberOf(py, 0.5), 0, 1),
    perCharacter: perCharacter !== false,
  }
}

export const dimOpacity = (dim: number): number => Math.round(dim * 7) / 1000

/** The size at which a picture for that window is stored. */
export const storedPictureSize = (window: Size, pixelRatio: number): Size => {
  const width = clamp(Math.round(window.width * Math.min(2, pixelRatio || 1)), 1, 720)
  return { width, height: Math.max(1, Math.round((width * window.height) / window.width)) }
}

/** The part of a picture that shows when it covers the frame at that position. */
export const coveringPart = (picture: Size, frame: Size, px = 0.5, py = 0.5) => {
  const scale = Math.max(frame.width / picture.width, frame.height / picture.height)
  const width = frame.width / scale
  const height = frame.height / scale
  return { x: (picture.width - width) * px, y: (picture.height - height) * py, width, height }
}

const SHADE: Rgb = [10, 12, 28]
/** The call's second ink, and the lamp in which the speaker's name is written. */
const PALE_INK = relativeLuminance([224, 224, 229])
const LAMP_INK = relativeLuminance([242, 193, 120])

/** How deep the shade must be at the head, the name and the spoken words, for a ground that is nowhere brighter. */
export const shadesOver = (brightest: Rgb, dim: number) => {
  // Were the shade to give way to all of the dimming, the slider would seem to do nothing.
  const ground = blendOver(BLACK, dimOpacity(dim) / 2, brightest)
  const forInk = veilNeeded(PALE_INK, SHADE, ground)
  return {
    head: Math.max(0.5, forInk),
    name: Math.max(0.34, forInk),
    words: Math.max(0.56, veilNeeded(LAMP_INK, SHADE, ground)),
  }
}
