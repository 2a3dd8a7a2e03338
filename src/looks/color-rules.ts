/** Red, green and blue, each from 0 to 255. */
export type Rgb = [red: number, green: number, blue: number]

export interface CssColor {
  rgb: Rgb
  a: number
}

export type Ink = 'light' | 'dark'

export const BLACK: Rgb = [0, 0, 0]
export const WHITE: Rgb = [255, 255, 255]

/** The least contrast at which text counts as readable. */
export const READABLE = 4.5

/** By this much the other ink must read better before it takes the place of the present one. */
const INK_HYSTERESIS = 1.15

const linear = (channel: number): number => {
  const part = channel / 255
  return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
}

export const relativeLuminance = ([red, green, blue]: Rgb): number =>
  0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue)

/** Of two luminances, in either order. */
export const contrastRatio = (one: number, other: number): number =>
  (Math.max(one, other) + 0.05) / (Math.min(one, other) + 0.05)

/** The luminances of `--t-ink-light-1` and `--t-ink-dark-1`. */
export const LIGHT_INK = relativeLuminance([245, 245, 247])
export const DARK_INK = relativeLuminance([28, 28, 30])

/** The ink that reads better on a ground of that luminance. */
export const pickInk = (ground: number, light = LIGHT_INK, dark = DARK_INK): Ink =>
  contrastRatio(light, ground) >= contrastRatio(dark, ground) ? 'light' : 'dark'

/** Keeps moving text from flickering where both inks read about as well. */
export const pickInkSticky = (
  ground: number,
  light: number,
  dark: number,
  previous?: Ink,
  factor = INK_HYSTERESIS,
): Ink => {
  const ofLight = contrastRatio(light, ground)
  const ofDark = contrastRatio(dark, ground)
  if (previous === 'light' && ofLight * factor >= ofDark) return 'light'
  if (previous === 'dark' && ofDark * factor >= ofLight) return 'dark'
  return pickInk(ground, light, dark)
}

export const blendOver = (top: Rgb, alpha: number, base: Rgb): Rgb =>
  top.map((channel, at) => channel * alpha + base[at]! * (1 - alpha)) as Rgb

/** How opaque a veil over the ground has to be, in hundredths, until the ink reads on it; 0 where it does already. */
export const veilNeeded = (ink: number, veil: Rgb, ground: Rgb): number => {
  const inkIsDarker = ink < relativeLuminance(veil)
  for (let percent = 0; percent < 100; percent++) {
    const under = relativeLuminance(blendOver(veil, percent / 100, ground))
    // A little more than enough: the screen rounds every blend.
    if (ink < under === inkIsDarker && contrastRatio(ink, under) >= READABLE + 0.2) return percent / 100
  }
  return 1
}

export const isHexColor = (text: unknown): text is string => typeof text === 'string' && /^#[\da-f]{6}$/i.test(text)

export const rgbToHex = (rgb: Rgb): string =>
  `#${rgb.map((channel) => Math.round(channel).toString(16).padStart(2, '0')).join('')}`

/** Reads a computed colour or a theme's token; what it cannot read is transparent. */
export const parseCssColor = (text: string): CssColor => {
  const color = text.trim()
  // The build shortens the tokens: #fff, #ffffffd1.
  const hex =
    /^#([\da-f]{3,4})$/i.exec(color)?.[1]?.replace(/./g, '$&$&') ?? /^#((?:[\da-f]{2}){3,4})$/i.exec(color)?.[1]
  if (hex) {
    const [red, green, blue, alpha = 255] = hex.match(/../g)!.map((pair) => Number.parseInt(pair, 16))
    return { rgb: [red!, green!, blue!], a: alpha / 255 }
  }
  const [, form, parts] = /^(rgba?\(|color\(srgb )([^)]+)\)$/.exec(color) ?? []
  const numbers =
    parts
      ?.trim()
      .split(/[\s,/]+/)
      .map(Number) ?? []
  if (numbers.length < 3 || numbers.some(Number.isNaN)) return { rgb: [0, 0, 0], a: 0 }
  const scale = form!.startsWith('rgb') ? 1 : 255
  return { rgb: numbers.slice(0, 3).map((part) => part * scale) as Rgb, a: numbers[3] ?? 1 }
}
