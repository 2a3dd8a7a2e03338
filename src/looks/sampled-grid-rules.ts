import { BLACK, blendOver, pickInk, type Rgb, relativeLuminance } from './color-rules'

export const SAMPLE_GRID_WIDTH = 64

/** A small copy of a picture. Each list holds red, green and blue of every cell, row by row. */
export interface SampledGrid {
  w: number
  h: number
  /** The size of the picture itself. */
  iw: number
  ih: number
  /** The mean of the cell. */
  data: Float32Array
  /** The least and the most that each channel reaches in the cell: a mean hides what is busy. */
  low: ArrayLike<number>
  high: ArrayLike<number>
}

export interface Rect {
  left: number
  top: number
  right: number
  bottom: number
}

/** What lies under a piece of the screen: its mean, and two colours that nothing in it is darker or brighter than. */
export interface Ground {
  mean: Rgb
  darkest: Rgb
  brightest: Rgb
}

/** From the pixels (red, green, blue, alpha) of a copy in which each cell is a square of `side` pixels. */
export const gridOfPixels = (
  pixels: ArrayLike<number>,
  size: Pick<SampledGrid, 'w' | 'h' | 'iw' | 'ih'>,
  side = 1,
): SampledGrid => {
  const { w, h } = size
  const data = new Float32Array(w * h * 3)
  const low = new Uint8Array(w * h * 3).fill(255)
  const high = new Uint8Array(w * h * 3)
  for (let y = 0, pixel = 0; y < h * side; y++) {
    for (let x = 0; x < w * side; x++, pixel += 4) {
      const cell = (Math.floor(y / side) * w + Math.floor(x / side)) * 3
      for (let at = 0; at < 3; at++) {
        const value = pixels[pixel + at]!
        data[cell + at]! += value / (side * side)
        if (value < low[cell + at]!) low[cell + at] = value
        if (value > high[cell + at]!) high[cell + at] = value
      }
    }
  }
  return { ...size, data, low, high }
}

export const cellColors = ({ data }: SampledGrid): Rgb[] =>
  Array.from({ length: data.length / 3 }, (_, cell) => [data[cell * 3]!, data[cell * 3 + 1]!, data[cell * 3 + 2]!])

/** The scale and the top left corner of a picture that covers the rectangle, centred. */
export const coverFit = (rect: Rect, iw: number, ih: number): { scale: number; ox: number; oy: number } => {
  const width = rect.right - rect.left
  const height = rect.bottom - rect.top
  const scale = Math.max(width / iw, height / ih)
  return { scale, ox: rect.left + (width - iw * scale) / 2, oy: rect.top + (height - ih * scale) / 2 }
}

/** Null when no cell of the picture, drawn to cover `layer`, lies under the target. */
export const groundUnder = (grid: SampledGrid, layer: Rect, target: Rect): Ground | null => {
  const { w, h, iw, ih, data, low, high } = grid
  const { scale, ox, oy } = coverFit(layer, iw, ih)
  const columnAt = (x: number) => ((x - ox) / scale) * (w / iw)
  const rowAt = (y: number) => ((y - oy) / scale) * (h / ih)
  const left = Math.max(0, Math.floor(columnAt(target.left)))
  const right = Math.min(w, Math.ceil(columnAt(target.right)))
  const top = Math.max(0, Math.floor(rowAt(target.top)))
  const bottom = Math.min(h, Math.ceil(rowAt(target.bottom)))
  if (!(left < right && top < bottom)) return null

  const sum: Rgb = [0, 0, 0]
  const darkest: Rgb = [255, 255, 255]
  const brightest: Rgb = [0, 0, 0]
  for (let row = top; row < bottom; row++) {
    for (let at = (row * w + left) * 3; at < (row * w + right) * 3; at++) {
      const channel = at % 3
      sum[channel]! += data[at]!
      darkest[channel] = Math.min(darkest[channel]!, low[at]!)
      brightest[channel] = Math.max(brightest[channel]!, high[at]!)
    }
  }
  const cells = (right - left) * (bottom - top)
  return { mean: sum.map((part) => part / cells) as Rgb, darkest, brightest }
}

/** The same ground seen through a translucent colour. */
export const coverGround = ({ mean, darkest, brightest }: Ground, color: Rgb, alpha: number): Ground => ({
  mean: blendOver(color, alpha, mean),
  darkest: blendOver(color, alpha, darkest),
  brightest: blendOver(color, alpha, brightest),
})

/** What lies under several pieces of the screen. */
export const joinGrounds = (grounds: Ground[]): Ground => {
  const perChannel = (join: (values: number[]) => number, part: keyof Ground) =>
    [0, 1, 2].map((at) => join(grounds.map((ground) => ground[part][at]!))) as Rgb
  return {
    mean: perChannel((values) => values.reduce((sum, value) => sum + value, 0) / values.length, 'mean'),
    darkest: perChannel((values) => Math.min(...values), 'darkest'),
    brightest: perChannel((values) => Math.max(...values), 'brightest'),
  }
}

/** Whether the picture, darkened by `dim` from 0 to 1, asks for dark ink on the whole. */
export const isGridBright = (grid: SampledGrid, dim: number): boolean => {
  const cells = cellColors(grid)
  const sum = cells.reduce((total, color) => total + relativeLuminance(blendOver(BLACK, dim, color)), 0)
  return cells.length > 0 && pickInk(sum / cells.length) === 'dark'
}
