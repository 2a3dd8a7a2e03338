import { clamp } from '#src/runtime/basics/value-rules'

/** The side of the square on which a picture is moved. */
const STAGE = 240

/** A picture of that size lies on the stage so: enlarged by `scale`, its corner at `x` and `y`. */
export interface Crop {
  width: number
  height: number
  scale: number
  x: number
  y: number
}

/** As near to that place as leaves no edge of the stage bare. */
export const movedTo = (crop: Crop, x: number, y: number): Crop => ({
  ...crop,
  x: clamp(x, STAGE - crop.width * crop.scale, 0),
  y: clamp(y, STAGE - crop.height * crop.scale, 0),
})

const coveringScale = (width: number, height: number): number => STAGE / Math.min(width, height)

export const centredCrop = (width: number, height: number): Crop => {
  const scale = coveringScale(width, height)
  return { width, height, scale, x: (STAGE - width * scale) / 2, y: (STAGE - height * scale) / 2 }
}

/** What is in the middle of the stage stays there. */
export const zoomedTo = (crop: Crop, percent: number): Crop => {
  const scale = (coveringScale(crop.width, crop.height) * percent) / 100
  const follow = (corner: number) => STAGE / 2 - ((STAGE / 2 - corner) * scale) / crop.scale
  return movedTo({ ...crop, scale }, follow(crop.x), follow(crop.y))
}

/** What the stage shows, in the picture's own pixels. */
export const visibleSquare = ({ scale, x, y }: Crop) => ({ x: -x / scale, y: -y / scale, side: STAGE / scale })
