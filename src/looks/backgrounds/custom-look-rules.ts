import { clamp } from '#src/runtime/basics/value-rules'
import { isHexColor } from '../color-rules'

export const DARK_BUBBLE_TEXT = '#232733'

/** From 0 to 1; what is no colour counts as white. */
const colorLuma = (color: string): number => {
  const [, ...pairs] = /^#?([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(color.trim()) ?? []
  const [red = 255, green = 255, blue = 255] = pairs.map((pair) => Number.parseInt(pair, 16))
  return (0.299 * red + 0.587 * green + 0.114 * blue) / 255
}

export const customBubbleText = (color: string): string => (colorLuma(color) < 0.58 ? '#ffffff' : DARK_BUBBLE_TEXT)

/** Stored texts also come from backups: only a real data URL gets into a style. */
export const pictureCss = (stored: string): string =>
  /^data:image\/[\w+.-]+;base64,/.test(stored) && !/["\\\n\r\f]/.test(stored) ? `url("${stored}")` : ''

export const cardPercentOf = (stored: string | null): number => clamp(Number(stored) || 66, 20, 100)

/** One side's bubbles in a colour of the user's choice, also in themes that have no boxes. */
export const bubbleCss = (side: 'me' | 'ai', color: string, text: string): string => {
  if (!isHexColor(color)) return ''
  const name = side === 'me' ? '--ib-out' : '--ib-in'
  return `
    body { ${name}: ${color}; ${name}-text: ${text} }
    #chat #messages .${side} .bubble {
      --boxed-padding: 9px 15px; --boxed-round: 20px;
      --t-ink-1: ${text}; --t-ink-2: ${text}; --t-ink-3: ${text}; --t-accent-text: ${text};
      color: ${text}; background: ${color};
    }`
}
