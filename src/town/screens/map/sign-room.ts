/** A place's sign on the map, with what counts for its size. */
export interface Sign {
  /** In percent of the picture. */
  x: number
  y: number
  name: string
  /** Who weighs more finds room first. */
  weight: number
  isMajor: boolean
  isLoved: boolean
  /** How many faces stand below it. */
  faces: number
}

export interface Room {
  /** All of the sign, its drawing alone, or nothing: then the building still stands there to be looked at closer. */
  shows: 'whole' | 'drawing' | 'none'
  /** How far it moves to the right, so that the edge of the picture does not cut it. */
  shift: number
}

interface Box {
  left: number
  right: number
  top: number
  bottom: number
  shift: number
}

/** Between two signs. */
const GAP = 3
const WIDEST_NAME = 115
const FACE = 34

const nameWidth = (name: string, size: number): number => {
  const letters = [...name].reduce((sum, sign) => sum + (sign > '\u2e7f' ? 1 : 0.58), 0)
  return Math.min(WIDEST_NAME, letters * size)
}

const boxOf = ({ x, y, name, isMajor, isLoved, faces }: Sign, shows: Room['shows'], side: number): Box => {
  const height = isMajor ? 24 : 20
  const whole = nameWidth(name, isMajor ? 12 : 11) + (isMajor ? 31 : 24) + (isLoved ? 13 : 0)
  const width = Math.max(shows === 'whole' ? whole : height, faces && FACE + (Math.min(faces, 4) - 1) * 27)
  const top = (y / 100) * side + 12
  const middle = (x / 100) * side
  const shift = Math.max(0, width / 2 - middle) - Math.max(0, middle + width / 2 - side)
  return {
    shift,
    left: middle + shift - width / 2,
    right: middle + shift + width / 2,
    top,
    bottom: top + height + (faces ? FACE + 1 : 0),
  }
}

const touch = (one: Box, other: Box): boolean =>
  one.left < other.right + GAP &&
  other.left < one.right + GAP &&
  one.top < other.bottom + GAP &&
  other.top < one.bottom + GAP

/**
 * No sign lies over another, on a picture that is `side` pixels wide. Where there is no room a sign keeps only its
 * drawing, then goes; one with people under it never goes.
 */
export const giveRoom = <Given extends Sign>(signs: Given[], side: number): Map<Given, Room> => {
  const taken: Box[] = []
  const rooms = new Map<Given, Room>()
  for (const sign of [...signs].sort((a, b) => b.weight - a.weight)) {
    const ways = (['whole', 'drawing'] as const).map((shows) => ({ shows, box: boxOf(sign, shows, side) }))
    const found =
      ways.find(({ box }) => !taken.some((other) => touch(box, other))) ?? (sign.faces ? ways[1] : undefined)
    if (found) taken.push(found.box)
    rooms.set(sign, { shows: found?.shows ?? 'none', shift: Math.round(found?.box.shift ?? 0) })
  }
  return rooms
}
