import { expect, test } from 'vitest'
import {
  BLACK,
  blendOver,
  contrastRatio,
  DARK_INK,
  LIGHT_INK,
  parseCssColor,
  pickInk,
  pickInkSticky,
  relativeLuminance,
  veilNeeded,
  WHITE,
} from './color-rules'
import { gridOfPixels, groundUnder, isGridBright } from './sampled-grid-rules'

test.each([
  ['rgba(1, 2, 3, 0.5)', [1, 2, 3], 0.5],
  ['color(srgb 1 0 0.2 / 0.25)', [255, 0, 51], 0.25],
  [' #F5f5f7', [245, 245, 247], 1],
  ['#fff', [255, 255, 255], 1],
  ['#00000033', [0, 0, 0], 0.2],
  ['transparent', [0, 0, 0], 0],
  ['rgb(a, b, c)', [0, 0, 0], 0],
])('the colour %s is read', (text, rgb, a) => expect(parseCssColor(text)).toEqual({ rgb, a }))

test('ink changes only when the other reads clearly better', () => {
  expect([0.19, 0.2].map((ground) => pickInk(ground))).toEqual(['light', 'dark'])
  expect([0.2, 0.23].map((ground) => pickInkSticky(ground, LIGHT_INK, DARK_INK, 'light'))).toEqual(['light', 'dark'])
  expect([0.19, 0.16].map((ground) => pickInkSticky(ground, LIGHT_INK, DARK_INK, 'dark'))).toEqual(['dark', 'light'])
  const onCards = [0.26, 0.5].map((ground) => pickInkSticky(ground, LIGHT_INK, DARK_INK, 'light', 2))
  expect(onCards).toEqual(['light', 'dark'])
})

test('a veil is as thick as the ink needs, and no thicker', () => {
  expect(veilNeeded(DARK_INK, WHITE, [200, 200, 200])).toBe(0)
  const ground = relativeLuminance(blendOver(WHITE, veilNeeded(DARK_INK, WHITE, BLACK), BLACK))
  expect(contrastRatio(DARK_INK, ground)).toBeCloseTo(4.8, 0)
})

test('the ground is taken from where the picture really lies, with its extremes', () => {
  // Two cells of 2 × 2 pixels: a white one, and one that is chequered.
  const pixels = [255, 255, 0, 255, 255, 255, 255, 0].flatMap((grey) => [grey, grey, grey, 255])
  const grid = gridOfPixels(pixels, { w: 2, h: 1, iw: 200, ih: 100 }, 2)
  const layer = { left: 0, top: 0, right: 100, bottom: 100 }
  expect(groundUnder(grid, layer, { ...layer, right: 50 })).toEqual({ mean: WHITE, darkest: WHITE, brightest: WHITE })
  expect(groundUnder(grid, layer, { ...layer, left: 50 })).toEqual({
    mean: [127.5, 127.5, 127.5],
    darkest: BLACK,
    brightest: WHITE,
  })
  expect(groundUnder(grid, layer, { ...layer, top: 120, bottom: 130 })).toBeNull()
  expect([0, 0.8].map((dim) => isGridBright(grid, dim))).toEqual([true, false])
})
