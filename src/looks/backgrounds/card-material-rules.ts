import { clamp, recordOf } from '#src/runtime/basics/value-rules'
import { themeOf } from '../theme-rules'

/** The glass of the home's cards in one theme of the iPhone. */
export interface CardMaterial {
  frosted: boolean
  /** Pixels. */
  blur: number
  /** Per cent. */
  transparency: number
}

export const MOST_CARD_BLUR = 28

export const normalizeCardMaterial = (raw: unknown, theme: string): CardMaterial => {
  const { frosted, blur, transparency } = recordOf(raw)
  const within = (value: unknown, most: number, usual: number) =>
    Number.isFinite(value) ? clamp(value as number, 0, most) : usual
  return {
    frosted: typeof frosted === 'boolean' ? frosted : true,
    blur: within(blur, MOST_CARD_BLUR, 8),
    transparency: within(transparency, 100, themeOf(theme).dark ? 48 : 42),
  }
}

/** Widgets on a person's own picture let more of it through, the more so the thinner the cards are. */
export const imageFillLevel = (cardFill: number): number => Math.round(clamp(cardFill, 0, 1) ** 3.6 * 1000) / 1000

export const defaultCardMaterial = (theme: string): CardMaterial => normalizeCardMaterial(null, theme)
