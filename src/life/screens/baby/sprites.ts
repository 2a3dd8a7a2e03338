import { html, type TemplateResult } from 'lit-html'
import type { NurseryState } from '../../types'
import './baby.css'

/** In the order of the rows of their picture. */
export const NURSERY_OUTFITS: Record<NurseryState['outfit'], string> = {
  bunny: '奶油兔兔服',
  bear: '小熊背带装',
  stars: '星星睡衣',
}

/** Awake, hugging, asleep: the first columns of the outfits' picture. */
export type Pose = 0 | 1 | 2

interface Cell {
  sheet: '' | 'of-grown'
  column: number
  row: number
}

const rowOf = (outfit: NurseryState['outfit']): number => Object.keys(NURSERY_OUTFITS).indexOf(outfit)

/** Column 3 of the outfits' picture has the newborn awake in its basket, column 4 hugged. */
const IN_BASKET = 3

/** The newborn does not sit up yet; who can walk stands up, but for a nap. */
export const babyCell = ({ stage, outfit }: Pick<NurseryState, 'stage' | 'outfit'>, pose: Pose): Cell => {
  const stands = stage === 'toddler' || stage === 'child'
  if (stands && pose !== 2) return { sheet: 'of-grown', column: rowOf(outfit), row: stage === 'toddler' ? 0 : 1 }
  const liesAwake = stage === 'newborn' && pose !== 2
  return { sheet: '', column: liesAwake ? IN_BASKET + pose : pose, row: rowOf(outfit) }
}

export const cellStyle = ({ column, row }: Pick<Cell, 'column' | 'row'>): string => `--column: ${column}; --row: ${row}`

export const outfitHtml = (outfit: NurseryState['outfit']): TemplateResult =>
  html`<span class="baby-sprite" aria-hidden="true" style=${cellStyle({ column: 0, row: rowOf(outfit) })}></span>`
