import { DAY_MS, HOUR_MS, MINUTE_MS } from '#src/runtime/basics/date-rules'
import { clamp, numberOf, oneOf } from '#src/runtime/basics/value-rules'
import { isImageDataUrl, isMediaPath } from '#src/runtime/storage/media/media-rules'
import { MODES } from '../../mode-rules'

export const momentRelativeTime = (at: number, now: number): string => {
  const age = now - at
  if (age < MINUTE_MS) return '刚刚'
  if (age < HOUR_MS) return `${Math.floor(age / MINUTE_MS)} 分钟前`
  if (age < DAY_MS) return `${Math.floor(age / HOUR_MS)} 小时前`
  return new Date(at).toLocaleDateString('zh-CN')
}

/** Plain text and mentioned names take turns, text first. */
export const splitAtMentions = (text: string): string[] => text.split(/@\s*([^\s@:：,，。!！?？]{1,12})/u)

export const withMention = (text: string, name: string): string => `${text}@${name} `.trimStart()

export const pictureColumns = (count: number): number => (count < 2 ? 1 : count < 5 ? 2 : 3)

/** An imported record could name any address, and showing it would tell that address who is looking. */
export const isOwnPicture = (source: string): boolean => isImageDataUrl(source) || isMediaPath(source)

export const MIN_CARD_ALPHA = 40

type Stored = Record<'alpha' | 'dim' | 'mode', string | null>

/** Opacity and veil in percent. */
export const readLook = ({ alpha, dim, mode }: Stored, onIos: boolean) => ({
  alpha: clamp(alpha ? numberOf(alpha, 82) : 82, MIN_CARD_ALPHA, 100),
  dim: clamp(numberOf(dim) || (onIos ? 0 : 30), 0, 80),
  mode: oneOf(mode, MODES) ?? 'auto',
})
