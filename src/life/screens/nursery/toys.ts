/*
 * Names the toys a baby can play with and draws each one as a cell of a shared picture.
 */
import { html, type TemplateResult } from 'lit-html'
import type { NurseryState } from '../../types'
import { cellStyle } from '../baby/sprites'

export type Toy = NurseryState['toy']

/** In the order of the cells of their picture. */
export const NURSERY_TOYS: Record<Toy, { name: string; line: string }> = {
  rattle: { name: '摇铃', line: '轻轻摇响，陪宝宝听一听。' },
  bear: { name: '小熊玩偶', line: '抱抱小熊，也抱抱宝宝。' },
  blocks: { name: '软积木', line: '搭起来，再一起推倒。' },
  book: { name: '布绘本', line: '翻一页，看看新的小图案。' },
}

export const toyHtml = (toy: Toy, place = ''): TemplateResult => {
  // The place in the list decides the cell, two to a row: blocks has index 2, so column 0 and row
  // 1. Reordering the toys would show wrong pictures.
  const at = Object.keys(NURSERY_TOYS).indexOf(toy)
  const cell = cellStyle({ column: at % 2, row: Math.floor(at / 2) })
  return html`<span class="baby-sprite of-toy ${place}" aria-hidden="true" style=${cell}></span>`
}
