import type { EarWidget, WidgetKind, WidgetSize } from './types'
import { isWidgetSize, WIDGET_SIZES } from './widget-rules'

type Placeable = Pick<EarWidget, 'id' | 'type' | 'size'>

/** What a row of the grid is made of; its height follows from that. */
export type RowKind = 'u' | 'xs' | 'bar' | 'm' | 'pm' | 'l'

export interface Placement {
  id: string
  row: number
  col: number
  cols: number
  rows: number
  size: WidgetSize
}

export interface PackedWidgets {
  placements: Placement[]
  rowKinds: RowKind[]
  rows: number
}

const rowKindOf = (type: WidgetKind, size: WidgetSize): RowKind =>
  type === 'photo' && size === 'm' ? 'pm' : (size as RowKind)

/**
 * Places widgets in their order. Minis go three to a row, full-width ones take a row each, and a run of half-width
 * cards fills two columns, each card in the shorter one.
 */
export const packWidgets = (widgets: readonly Placeable[]): PackedWidgets => {
  const placements: Placement[] = []
  const rowKinds: RowKind[] = []
  let run: { row: number; heights: [number, number] } | undefined
  let minis: { row: number; used: number } | undefined

  const closeRun = () => {
    if (run) for (let unit = Math.max(...run.heights); unit > 0; unit--) rowKinds.push('u')
    run = undefined
  }

  for (const widget of widgets) {
    const size = isWidgetSize(widget.size) ? widget.size : 's'
    const { columns: cols, units } = WIDGET_SIZES[size]
    const place = (row: number, col: number, rows = 1) => placements.push({ id: widget.id, row, col, cols, rows, size })
    if (units) {
      minis = undefined
      run ??= { row: rowKinds.length, heights: [0, 0] }
      const side = run.heights[0] <= run.heights[1] ? 0 : 1
      place(run.row + run.heights[side], side * cols, units)
      run.heights[side] += units
      continue
    }
    closeRun()
    if (size === 'xs') {
      if (!minis || minis.used === 3) {
        minis = { row: rowKinds.length, used: 0 }
        rowKinds.push('xs')
      }
      place(minis.row, minis.used++ * cols)
    } else {
      minis = undefined
      place(rowKinds.length, 0)
      rowKinds.push(rowKindOf(widget.type, size))
    }
  }
  closeRun()
  return { placements, rowKinds, rows: rowKinds.length }
}

export interface WidgetMetrics {
  gap: number
  cell: number
  tiny: number
  short: number
  width: number
  mid: number
  photoMid: number
  bar: number
  large: number
  rowHeight: Record<RowKind, number>
  sizes: Record<WidgetSize, [width: number, height: number]>
}

/** Whole pixels for a grid of that width. */
export const widgetMetrics = (gridWidth: number, gap = 16): WidgetMetrics => {
  const part = (size: number) => Math.max(0, Math.floor(size))
  const cell = part((gridWidth - gap) / 2)
  const tiny = part((gridWidth - 2 * gap) / 3)
  const short = part((cell - gap) / 2)
  const width = 2 * cell + gap
  const mid = Math.round(cell * 0.65)
  const photoMid = Math.round(cell * 0.84)
  const bar = Math.max(52, Math.round(cell * 0.37))
  const unitsHigh = (units: number) => units * short + (units - 1) * gap
  return {
    gap,
    cell,
    tiny,
    short,
    width,
    mid,
    photoMid,
    bar,
    large: width,
    rowHeight: { xs: tiny, u: short, bar, m: mid, pm: photoMid, l: width },
    sizes: {
      xs: [tiny, tiny],
      hs: [cell, short],
      s: [cell, unitsHigh(2)],
      tall: [cell, unitsHigh(3)],
      bar: [width, bar],
      m: [width, mid],
      l: [width, width],
    },
  }
}

/** Below this a card has no room for its usual type. */
export const isCompact = ({ cell }: WidgetMetrics): boolean => cell < 150

export const widgetPixelSize = (
  metrics: WidgetMetrics,
  { type, size }: Pick<EarWidget, 'type' | 'size'>,
): [width: number, height: number] =>
  rowKindOf(type, size) === 'pm' ? [metrics.width, metrics.photoMid] : (metrics.sizes[size] ?? metrics.sizes.s)

type Area = Pick<DOMRectReadOnly, 'left' | 'top' | 'right' | 'bottom'>

/** The place in the list that a dragged widget takes at that point. */
export const dropIndex = (cells: readonly Area[], x: number, y: number): number => {
  const off = (from: number, to: number, at: number) => Math.max(from - at, 0, at - to)
  const distances = cells.map(({ left, top, right, bottom }) => off(left, right, x) ** 2 + off(top, bottom, y) ** 2)
  const isBelowAll = cells.length > 0 && cells.every(({ bottom }) => y > bottom)
  return isBelowAll ? cells.length - 1 : Math.max(0, distances.indexOf(Math.min(...distances)))
}
