import { clamp } from '#src/runtime/basics/value-rules'
import {
  contrastRatio,
  parseCssColor,
  pickInk,
  READABLE,
  type Rgb,
  relativeLuminance,
  rgbToHex,
  WHITE,
} from '../color-rules'
import { cellColors, type SampledGrid } from '../sampled-grid-rules'
import { DARK_BUBBLE_TEXT } from './custom-look-rules'

/** The colours that a picture lends to what lies on it. */
export interface BackgroundPalette {
  dominant: string
  /** A wash for glass. */
  tint: string
  accentFill: string
  accentText: string
}

type Hsl = [degrees: number, saturation: number, lightness: number]

export const rgbToHsl = (rgb: Rgb): Hsl => {
  const [red, green, blue] = rgb.map((channel) => channel / 255) as Rgb
  const most = Math.max(red, green, blue)
  const span = most - Math.min(red, green, blue)
  const lightness = most - span / 2
  if (span === 0) return [0, 0, lightness]
  const sixths =
    most === red ? (green - blue) / span : most === green ? (blue - red) / span + 2 : (red - green) / span + 4
  return [((sixths + 6) % 6) * 60, span / (1 - Math.abs(2 * lightness - 1)), lightness]
}

export const hslToRgb = ([degrees, saturation, lightness]: Hsl): Rgb =>
  [0, 8, 4].map((offset) => {
    const twelfths = (offset + degrees / 30) % 12
    const swing = saturation * Math.min(lightness, 1 - lightness) * clamp(Math.min(twelfths - 3, 9 - twelfths), -1, 1)
    return Math.round(clamp(lightness - swing, 0, 1) * 255)
  }) as Rgb

const HUE_BINS = 24

/** The mean of the commonest hue; null when fewer than 3 in 100 cells have a colour to speak of. */
export const dominantColor = (grid: SampledGrid): Rgb | null => {
  const cells = cellColors(grid)
  const bins = Array.from({ length: HUE_BINS }, (): Rgb[] => [])
  for (const color of cells) {
    const [degrees, saturation, lightness] = rgbToHsl(color)
    if (lightness < 0.1 || lightness > 0.92 || saturation < 0.18) continue
    bins[Math.floor(degrees / (360 / HUE_BINS)) % HUE_BINS]!.push(color)
  }
  const counted = bins.reduce((sum, bin) => sum + bin.length, 0)
  if (counted === 0 || counted * 100 < cells.length * 3) return null
  const fullest = bins.reduce((best, bin) => (bin.length > best.length ? bin : best))
  return [0, 1, 2].map((at) => Math.round(fullest.reduce((sum, color) => sum + color[at]!, 0) / fullest.length)) as Rgb
}

export const tintPalette = (
  rgb: Rgb | null,
  { dark, pageBg }: { dark: boolean; pageBg: Rgb },
): BackgroundPalette | null => {
  if (!rgb) return null
  const [degrees, saturation] = rgbToHsl(rgb)
  /** The first shade on the way, in hundredths of lightness, that reads against the other colour. */
  const firstReadable = (from: number, to: number, other: Rgb): string => {
    const shade = hslToRgb([degrees, clamp(saturation, 0.45, 0.8), from / 100])
    const reads = contrastRatio(relativeLuminance(shade), relativeLuminance(other)) >= READABLE
    return reads || from === to ? rgbToHex(shade) : firstReadable(from + Math.sign(to - from), to, other)
  }
  const wash = hslToRgb([degrees, Math.min(saturation, 0.7) * 0.5, dark ? 0.42 : 0.72])
  const accentFill = firstReadable(60, 20, WHITE)
  return {
    dominant: rgbToHex(rgb),
    tint: `rgba(${wash.join(',')},${dark ? 0.2 : 0.16})`,
    accentFill,
    accentText: dark ? firstReadable(50, 90, pageBg) : accentFill,
  }
}

export const bubbleTextColor = (color: string): string => {
  const luminanceOf = (text: string) => relativeLuminance(parseCssColor(text).rgb)
  return pickInk(luminanceOf(color), 1, luminanceOf(DARK_BUBBLE_TEXT)) === 'light' ? '#ffffff' : DARK_BUBBLE_TEXT
}
