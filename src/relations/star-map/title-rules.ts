export interface TitledStar {
  id: string
  title: string
  /** The middle of the star, and how wide it is, in pixels. */
  x: number
  y: number
  size: number
}

export interface Place {
  x: number
  y: number
}

interface Box extends Place {
  width: number
  height: number
}

const LONGEST = 9
const GAP = 3
/** Air between titles, and at the edge of the sky. */
const AIR = 8

/** In characters as wide as they are high. */
const widthOf = (text: string): number =>
  Math.min(
    LONGEST,
    [...text].reduce((sum, sign) => sum + (sign > '\u2e80' ? 1 : 0.58), 0),
  )

const overlap = (a: Box, b: Box): boolean =>
  a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height

/**
 * Where titles stand beside their stars, as on a chart of the sky: only where there is room, so that a full
 * sky stays a sky. The first star chooses first; `others` are the stars that no title may cover.
 */
export const placeTitles = (
  titled: TitledStar[],
  others: TitledStar[],
  sky: { width: number; height: number },
  fontSize: number,
): Map<string, Place> => {
  const places = new Map<string, Place>()
  const taken: Box[] = others.map(({ x, y, size }) => ({
    x: x - size / 4,
    y: y - size / 4,
    width: size / 2,
    height: size / 2,
  }))
  for (const { id, title, x, y, size } of titled) {
    const width = widthOf(title) * fontSize + 2
    const height = fontSize * 1.4
    const away = size / 2 + GAP
    const beside = y - height / 2
    const candidates = [
      { x: x + away, y: beside },
      { x: x - away - width, y: beside },
      { x: x - width / 2, y: y + away },
      { x: x - width / 2, y: y - away - height },
    ]
    const free = candidates.find((place) => {
      const box = { ...place, width, height }
      const inside = box.x >= AIR && box.x + width <= sky.width - AIR && box.y >= 0 && box.y + height <= sky.height
      return inside && !taken.some((other) => overlap(box, other))
    })
    if (!free) continue
    taken.push({ x: free.x - AIR, y: free.y - AIR, width: width + 2 * AIR, height: height + 2 * AIR })
    places.set(id, free)
  }
  return places
}
