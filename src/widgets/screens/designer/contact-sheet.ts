import { type Rgb, rgbToHex } from '#src/looks/color-rules'
import { cellColors, coverFit } from '#src/looks/sampled-grid-rules'
import { gridOf } from '#src/ui/pictures/sample-grid'
import { decodePicture } from '../media/media-store'

const COLUMNS = 4
const CELL = 180
const LABEL = 30
const EDGE = 3

export interface LabelledPicture {
  label: string
  blob: Blob
}

export interface ContactSheet {
  /** Empty when no picture could be read. */
  dataUrl: string
  /** The average colour of each picture that is on it, by its label. */
  colors: Map<string, string>
}

const averageColor = (picture: CanvasImageSource, width: number, height: number): string => {
  const cells = cellColors(gridOf(picture, width, height))
  const sum = cells.reduce<Rgb>(([r, g, b], [red, green, blue]) => [r + red, g + green, b + blue], [0, 0, 0])
  return rgbToHex(sum.map((part) => part / cells.length) as Rgb)
}

export const averageColorOf = async (blob: Blob): Promise<string> => {
  const picture = await decodePicture(blob)
  try {
    return averageColor(picture.source, ...picture.size)
  } finally {
    picture.close()
  }
}

/** All pictures on one, each with its label under it, so that a model can look at them in one request. */
export const buildContactSheet = async (entries: LabelledPicture[]): Promise<ContactSheet> => {
  const decoded = await Promise.all(
    entries.map(async ({ label, blob }) => ({ label, picture: await decodePicture(blob).catch(() => null) })),
  )
  const readable = decoded.flatMap(({ label, picture }) => (picture ? { label, ...picture } : []))
  const colors = new Map<string, string>()
  if (!readable.length) return { dataUrl: '', colors }

  const canvas = document.createElement('canvas')
  canvas.width = COLUMNS * CELL
  canvas.height = Math.ceil(readable.length / COLUMNS) * CELL
  const context = canvas.getContext('2d')!
  context.fillStyle = '#222'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.font = 'bold 20px sans-serif'
  context.textBaseline = 'middle'

  const frame = { left: 0, top: 0, right: CELL - 2 * EDGE, bottom: CELL - LABEL - 2 * EDGE }
  readable.forEach(({ label, source, size, close }, at) => {
    const [left, top] = [(at % COLUMNS) * CELL, Math.floor(at / COLUMNS) * CELL]
    const { scale, ox, oy } = coverFit(frame, ...size)
    const part = [-ox / scale, -oy / scale, frame.right / scale, frame.bottom / scale] as const
    context.drawImage(source, ...part, left + EDGE, top + EDGE, frame.right, frame.bottom)
    context.fillStyle = '#fff'
    context.fillText(label, left + 8, top + CELL - LABEL / 2)
    colors.set(label, averageColor(source, ...size))
    close()
  })
  return { dataUrl: canvas.toDataURL('image/jpeg', 0.72), colors }
}
