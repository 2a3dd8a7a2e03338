import { expect, test } from 'vitest'
import { coveringPart, normalizeCallBgStyle, storedPictureSize } from './call-background-rules'

test('a stored style is made sound', () => {
  const usual = { mode: 'default', blur: 0, dim: 40, px: 0.5, py: 0.5, perCharacter: true }
  expect(normalizeCallBgStyle('junk', 40)).toEqual(usual)
  const stored = { mode: 'sparkle', blur: 900, dim: 0, px: 0, py: 'left', perCharacter: false }
  expect(normalizeCallBgStyle(stored, 40)).toEqual({ ...usual, blur: 100, dim: 0, px: 0, perCharacter: false })
})

test('the part of a picture that is kept is the one that the preview showed', () => {
  expect(storedPictureSize({ width: 390, height: 844 }, 3)).toEqual({ width: 720, height: 1558 })
  const photo = { width: 4000, height: 3000 }
  expect(coveringPart(photo, { width: 750, height: 1500 }, 1, 0)).toEqual({ x: 2500, y: 0, width: 1500, height: 3000 })
  expect(coveringPart(photo, { width: 1500, height: 1500 })).toEqual({ x: 500, y: 0, width: 3000, height: 3000 })
})
