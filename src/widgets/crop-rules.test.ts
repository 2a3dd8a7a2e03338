import { expect, it } from 'vitest'
import { CENTRED, clampCrop, cropSourceRect, gestureCrop } from './crop-rules'

const wide = [2000, 1000] as const
const square = [100, 100] as const
const fingers = (x: number, y: number, dist = 1) => ({ mid: { x, y }, dist })

it('shows only the picture', () => {
  expect(clampCrop({ x: 0, y: 0, zoom: 1 }, wide, square)).toEqual({ x: 0.25, y: 0.5, zoom: 1 })
  expect(clampCrop({ x: 1, y: 1, zoom: 2 }, wide, square)).toEqual({ x: 0.875, y: 0.75, zoom: 2 })
  expect(clampCrop({ x: Number.NaN, zoom: 7 }, wide, square)).toEqual({ x: 0.5, y: 0.5, zoom: 5 })
  expect(cropSourceRect(CENTRED, wide, square)).toEqual({ sx: 500, sy: 0, sw: 1000, sh: 1000 })
})

it('keeps under the fingers what lies there', () => {
  // The picture covers the frame at a tenth of its size: ten pixels of the finger are a hundred of the picture.
  expect(gestureCrop(CENTRED, wide, square, fingers(0, 0), fingers(10, 10))).toEqual({ x: 0.45, y: 0.5, zoom: 1 })
  const pinched = gestureCrop(CENTRED, wide, square, fingers(20, 0, 50), fingers(20, 0, 100))
  expect(pinched).toEqual({ x: 0.55, y: 0.5, zoom: 2 })
})
