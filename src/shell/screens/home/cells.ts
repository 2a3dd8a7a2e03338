import { attempt } from '#src/ui/attempt'
import { selectElement } from '#src/ui/elements'
import { homeCells } from '#src/ui/feature-screens'

const CELLS = '#home-user-profile, .home-moments-card, .home-quick, .home-more-tile, .home-cell[id^="home-"]'

/** Not every feature is on every platform. A cell that nothing opens here goes. */
export const startHomeCells = (): void => {
  const cells = [...document.querySelectorAll(CELLS)]
  const missing = Object.keys(homeCells).filter((id) => cells.every((cell) => cell.id !== id))
  if (missing.length) throw new Error(`The home has no cell for ${missing.join(', ')}`)
  for (const cell of cells) {
    const open = homeCells[cell.id]
    if (open) cell.addEventListener('click', () => attempt(open, '暂时打不开'))
    else cell.remove()
  }
  for (const second of document.querySelectorAll<HTMLElement>('[data-presses]')) {
    const cell = selectElement(`#${second.dataset.presses}`)
    if (cell) second.addEventListener('click', () => cell.click())
    else second.remove()
  }
  for (const part of document.querySelectorAll('.home-group, .home-part, #vemo-home .ledger')) {
    if (!part.querySelector('button, input, dl')) part.remove()
  }
}
