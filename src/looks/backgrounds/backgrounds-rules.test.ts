import { expect, test } from 'vitest'
import { contrastRatio, parseCssColor, type Rgb, relativeLuminance } from '../color-rules'
import { gridOfPixels } from '../sampled-grid-rules'
import { normalizeCardMaterial } from './card-material-rules'
import { bubbleCss, cardPercentOf, customBubbleText, pictureCss } from './custom-look-rules'
import { normalizeBgParams, planBgMigration } from './theme-bg-rules'
import { bubbleTextColor, dominantColor, hslToRgb, rgbToHsl, tintPalette } from './tint-rules'

test('what is stored is made sound', () => {
  expect(['0', null, 'x', '150', '5'].map(cardPercentOf)).toEqual([66, 66, 66, 100, 20])
  expect(normalizeBgParams({ blur: 99, dim: '7', hasImage: 1, imageId: 'a' })).toEqual({
    blur: 30,
    dim: 0,
    hasImage: false,
  })
  expect(normalizeCardMaterial({ blur: 40 }, 'wxdark')).toEqual({ frosted: true, blur: 28, transparency: 48 })
  expect(normalizeCardMaterial({ blur: '12', frosted: false }, 'silver')).toEqual({
    frosted: false,
    blur: 8,
    transparency: 42,
  })
})

test('a stored text cannot break out of its style, nor load from elsewhere', () => {
  expect(['data:image/png;base64,A") } * { display: none', 'https://example.org/a.png'].map(pictureCss)).toEqual([
    '',
    '',
  ])
  expect(bubbleCss('me', 'red } * { display: none', '#ffffff')).toBe('')
})

test('the words in a bubble follow its colour', () => {
  expect(['#ffd400', ' 4f86bd ', 'blue'].map(customBubbleText)).toEqual(['#232733', '#ffffff', '#232733'])
  expect(['#232733', '#ffd400'].map(bubbleTextColor)).toEqual(['#ffffff', '#232733'])
})

test('old pictures move only where there is none', () => {
  const map = {
    silver: { home: { hasImage: true, blur: 4 }, touch: { hasImage: true } },
    minimal: { ear: { hasImage: true } },
  }
  const plan = (theme: string) =>
    planBgMigration(map, { ear: 'E', touch: 'T', mine: '' }, theme).map(
      ({ theme, kind, params, legacy }) => `${theme} ${kind} ${legacy ?? params.blur}`,
    )
  expect(plan('minimal')).toEqual(['silver ear 4', 'silver mine 4', 'minimal touch T'])
  expect(plan('silver')).toEqual(['silver ear 4', 'silver mine 4'])
})

const RED: Rgb = [200, 40, 40]
const BLUE: Rgb = [40, 40, 200]

test.each<[Rgb[], Rgb | null]>([
  [[RED, RED], null],
  [[BLUE, BLUE, BLUE], BLUE],
  [[BLUE, BLUE, RED, RED], RED],
])('among a hundred grey cells, %j make %j the dominant colour', (colors, dominant) => {
  const pixels = Array.from({ length: 100 }, (_, at) => [...(colors[at] ?? [128, 128, 128]), 255]).flat()
  expect(dominantColor(gridOfPixels(pixels, { w: 100, h: 1, iw: 100, ih: 1 }))).toEqual(dominant)
})

test('the accents of every hue can be read', () => {
  const contrast = (color: string, other: Rgb) =>
    contrastRatio(relativeLuminance(parseCssColor(color).rgb), relativeLuminance(other))
  for (let degrees = 0; degrees < 360; degrees += 15) {
    const color = hslToRgb([degrees, 0.9, 0.5])
    expect(rgbToHsl(color)[0]).toBeCloseTo(degrees, 0)
    const { accentFill, accentText } = tintPalette(color, { dark: true, pageBg: [17, 17, 17] })!
    expect(contrast(accentFill, [255, 255, 255])).toBeGreaterThanOrEqual(4.5)
    expect(contrast(accentText, [17, 17, 17])).toBeGreaterThanOrEqual(4.5)
  }
})
