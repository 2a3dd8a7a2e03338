import { clamp, numberOf } from '#src/runtime/basics/value-rules'
import type { WidgetCrop } from './types'
import { MAX_ZOOM } from './widget-rules'

/** The width and height of a picture or a frame. */
export type Box = readonly [width: number, height: number]

export const CENTRED: WidgetCrop = { x: 0.5, y: 0.5, zoom: 1 }

/** The smallest scale at which the picture covers the frame. */
export const coverScale = ([iw, ih]: Box, [fw, fh]: Box): number => Math.max(fw / iw, fh / ih)

const centreWithin = (value: unknown, half: number): number =>
  clamp(Number.isFinite(value) ? (value as number) : 0.5, half, 1 - half)

/** The crop that shows nothing beside the picture. */
export const clampCrop = (crop: Partial<WidgetCrop>, image: Box, frame: Box): WidgetCrop => {
  const zoom = clamp(numberOf(crop.zoom) || 1, 1, MAX_ZOOM)
  const scale = coverScale(image, frame) * zoom
  return {
    x: centreWithin(crop.x, frame[0] / scale / image[0] / 2),
    y: centreWithin(crop.y, frame[1] / scale / image[1] / 2),
    zoom,
  }
}

/** The visible part in the picture's own pixels. */
export const cropSourceRect = (crop: Partial<WidgetCrop>, image: Box, frame: Box) => {
  const { x, y, zoom } = clampCrop(crop, image, frame)
  const scale = coverScale(image, frame) * zoom
  const [sw, sh] = [frame[0] / scale, frame[1] / scale]
  return { sx: x * image[0] - sw / 2, sy: y * image[1] - sh / 2, sw, sh }
}

/** Where the fingers are, from the centre of the frame; for a single one `dist` is 1. */
export interface Fingers {
  mid: { x: number; y: number }
  dist: number
}

/** What lay between the fingers stays between them. */
export const gestureCrop = (
  crop: Partial<WidgetCrop>,
  image: Box,
  frame: Box,
  before: Fingers,
  after: Fingers,
): WidgetCrop => {
  const { x, y, zoom } = clampCrop(crop, image, frame)
  const cover = coverScale(image, frame)
  const newZoom = clamp(zoom * (before.dist > 0 ? after.dist / before.dist : 1), 1, MAX_ZOOM)
  const centre = (at: number, size: number, from: number, to: number) =>
    at + (from / (cover * zoom) - to / (cover * newZoom)) / size
  const moved = {
    x: centre(x, image[0], before.mid.x, after.mid.x),
    y: centre(y, image[1], before.mid.y, after.mid.y),
    zoom: newZoom,
  }
  return clampCrop(moved, image, frame)
}
