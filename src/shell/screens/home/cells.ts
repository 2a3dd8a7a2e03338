import { selectElement, writeAttribute } from '../../../ui/elements'
import { showToast } from '../../../ui/toast'
import { showHomePage } from './tabs'

/** What each cell of the home opens. A cell without a line here stays hidden: none leads nowhere. */
const HOME_CELLS: Record<string, () => unknown> = {
  'home-roster-entry': () => showHomePage('home-roster'),
}

const isShown = (cell: Element): boolean => !cell.hasAttribute('hidden')

/** Runs what a tap asked for; a failure is told in its own words. */
const press = async (open: () => unknown): Promise<void> => {
  try {
    await open()
  } catch (error) {
    showToast((error as Error).message || '暂时打不开')
  }
}

export const startHomeCells = (): void => {
  for (const [id, open] of Object.entries(HOME_CELLS)) {
    const cell = selectElement(`#${id}`)
    if (!cell) continue
    writeAttribute(cell, 'hidden', null)
    cell.addEventListener('click', () => press(open))
  }
  for (const second of document.querySelectorAll<HTMLElement>('[data-presses]')) {
    const cell = selectElement(`#${second.dataset.presses}`)
    writeAttribute(second, 'hidden', cell && isShown(cell) ? null : '')
    second.addEventListener('click', () => cell?.click())
  }
  for (const part of document.querySelectorAll('.home-part, .home-group')) {
    const cells = [...part.querySelectorAll('.home-cell, [data-presses]')]
    if (cells.length) writeAttribute(part, 'hidden', cells.some(isShown) ? null : '')
  }
}
