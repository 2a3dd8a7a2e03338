import { BLACK, type CssColor, parseCssColor, type Rgb } from '../../color-rules'
import { coverFit, coverGround, type Ground, groundUnder, type Rect } from '../../sampled-grid-rules'
import type { ShownBackground } from '../ios-backgrounds/shown-backgrounds'
import { themeColor } from '../theme-styles'

export const plainGround = (color: Rgb): Ground => ({ mean: color, darkest: color, brightest: color })

/** Tells what a layer shows under a piece of the screen. A theme's own picture is as calm as its page colour. */
export const groundOfLayer = (
  layer: Element,
  { picture, blur, dim }: ShownBackground,
): ((rect: Rect) => Ground | null) => {
  const grid = picture?.grid
  if (!grid) {
    const page = coverGround(plainGround(themeColor('--t-bg').rgb), BLACK, dim)
    return () => page
  }
  const widen = ({ left, top, right, bottom }: Rect, by: number) => ({
    left: left - by,
    top: top - by,
    right: right + by,
    bottom: bottom + by,
  })
  // The picture is drawn beyond the layer, so that its blurred rim stays out of sight.
  const drawn = widen(layer.getBoundingClientRect(), 2 * blur)
  const cellSize = (coverFit(drawn, grid.iw, grid.ih).scale * grid.iw) / grid.w
  // Under a blur as wide as half a cell, only its mean is left.
  const seen = 2 * blur >= cellSize ? { ...grid, low: grid.data, high: grid.data } : grid
  return (rect) => {
    // A blur brings in colour from around.
    const ground = groundUnder(seen, drawn, widen(rect, blur))
    return ground && coverGround(ground, BLACK, dim)
  }
}

/** What an element lays over its ground: its colour, and the wash of the tint. */
export const coatsOf = (element: Element): CssColor[] => {
  const { backgroundColor, backgroundImage } = getComputedStyle(element)
  const wash = /^linear-gradient\((rgba?\([^)]*\)), \1\)$/.exec(backgroundImage)?.[1] ?? ''
  return [backgroundColor, wash].map(parseCssColor).filter(({ a }) => a > 0)
}

export const underCoats = (ground: Ground, coats: CssColor[]): Ground =>
  coats.reduce((below, { rgb, a }) => coverGround(below, rgb, a), ground)
