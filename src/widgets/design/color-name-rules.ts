import { rgbToHsl } from '#src/looks/backgrounds/tint-rules'
import { parseCssColor } from '#src/looks/color-rules'

/** Up to which degree of the wheel each name goes; what is beyond them is red again. */
const HUES: [until: number, name: string][] = [
  [15, '红'],
  [40, '橙'],
  [65, '黄'],
  [150, '绿'],
  [195, '青'],
  [250, '蓝'],
  [290, '紫'],
  [345, '粉'],
  [361, '红'],
]

const greyName = (lightness: number): string => {
  if (lightness < 0.18) return '黑色'
  if (lightness > 0.88) return '白色'
  if (lightness < 0.45) return '深灰色'
  return lightness > 0.7 ? '浅灰色' : '灰色'
}

/** What one would call "#f5eedc"; empty for what is no such colour. */
export const colorName = (hex: string): string => {
  const [, digits] = /^#?([\da-f]{6})$/i.exec(hex) ?? []
  if (!digits) return ''
  const { rgb } = parseCssColor(`#${digits}`)
  const [hue, saturation, lightness] = rgbToHsl(rgb)
  const chroma = (Math.max(...rgb) - Math.min(...rgb)) / 255
  if (saturation < 0.12) return greyName(lightness)
  if ((saturation < 0.25 && lightness > 0.7) || (lightness > 0.88 && chroma < 0.12)) {
    return hue < 70 || hue >= 330 ? '暖米白' : '冷白色'
  }
  const shade = lightness < 0.22 ? '深' : lightness > 0.78 ? '浅' : ''
  return `${shade}${HUES.find(([until]) => hue < until)![1]}色`
}
