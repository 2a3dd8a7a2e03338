/*
 * Checks by worked positions which signs keep their names as the picture shrinks, and that signs
 * at its edges are moved inwards.
 */
import { expect, test } from 'vitest'
import { giveRoom, type Sign } from './sign-room'

const sign = (name: string, x: number, more: Partial<Sign> = {}): Sign => ({
  name,
  x,
  y: 50,
  weight: 0,
  isMajor: true,
  isLoved: false,
  faces: 0,
  ...more,
})

test('signs make room for weightier ones: first their names go, then they', () => {
  const cinema = sign('电影院', 50, { weight: 500, faces: 1 })
  const arcade = sign('游戏厅', 55)
  const home = sign('云栖半山 · 沈砚的家', 64, { weight: 100 })
  const roof = sign('天台', 51, { weight: 400, faces: 2 })
  const signs = [arcade, home, cinema, roof]
  const roomsAt = (side: number) => signs.map((one) => giveRoom(signs, side).get(one)?.shows)
  // The cinema ends at 3033.5 and the roof, 61 wide for its two faces, begins at 3029.5: only its
  // faces save its drawing.
  expect(roomsAt(6000)).toEqual(['whole', 'whole', 'whole', 'drawing'])
  // The arcade's name would begin at 791.5, within the roof's faces that end at 795.5; its drawing
  // begins at 813.
  expect(roomsAt(1500)).toEqual(['drawing', 'whole', 'whole', 'drawing'])
  // Where people are there is always a sign.
  expect(roomsAt(300)).toEqual(['none', 'none', 'whole', 'drawing'])
})

test('the edge of the picture cuts no sign', () => {
  const [left, right] = [sign('澜屿海湾 · 我的家', 3), sign('灯塔', 99)]
  const rooms = giveRoom([left, right], 700)
  expect(rooms.get(left)!.shift).toBeGreaterThan(30)
  expect(rooms.get(right)!.shift).toBeLessThan(-10)
})
