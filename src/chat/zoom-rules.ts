import { clamp } from '#src/runtime/basics/value-rules'

/** A picture drawn about its centre, then moved by so many pixels. */
export interface Zoom {
  scale: number
  x: number
  y: number
}

export interface Point {
  x: number
  y: number
}

export const WHOLE: Zoom = { scale: 1, x: 0, y: 0 }

/** From whole to six times as large; a whole picture is always in the middle. */
export const zoomTo = (zoom: Zoom, scale: number): Zoom => {
  const next = clamp(scale, 1, 6)
  return next === 1 ? WHOLE : { ...zoom, scale: next }
}

const NEAR = 2.5

/** Two taps: near to that point, which stays under the finger, or back to the whole. */
export const toggleZoom = ({ scale }: Zoom, tap: Point, centre: Point): Zoom =>
  scale > 1 ? WHOLE : { scale: NEAR, x: (centre.x - tap.x) * (NEAR - 1), y: (centre.y - tap.y) * (NEAR - 1) }

export const distance = (one: Point, other: Point): number => Math.hypot(one.x - other.x, one.y - other.y)
