import { expect, test } from 'vitest'
import { centredCrop, movedTo, visibleSquare, zoomedTo } from './crop-rules'

test('a very wide picture zooms round the middle and never leaves an edge of the stage bare', () => {
  const wide = centredCrop(4800, 480)
  expect(visibleSquare(wide)).toMatchObject({ x: 2160, side: 480 })
  const near = zoomedTo(wide, 200)
  expect(visibleSquare(near)).toEqual({ x: 2280, y: 120, side: 240 })
  const corner = movedTo(near, -99_999, -99_999)
  expect(visibleSquare(corner)).toEqual({ x: 4560, y: 240, side: 240 })
  expect(zoomedTo(corner, 100)).toMatchObject({ x: -2160, y: 0 })
  expect(movedTo(near, 50, 50)).toMatchObject({ x: 0, y: 0 })
})
