import { writeClass } from '#src/ui/elements'
import { isGroupedWith } from '../../history/chat-look-rules'

/** What a row shows because of the rows beside it. Whoever moves rows calls these. */

const saidIn = (row: Element | null) => ({
  mine: !!row?.classList.contains('me'),
  at: Number(row?.getAttribute('data-ts') ?? Number.NaN),
})

/** Rows carry their time only in the theme that makes blocks of them. */
const markGrouped = (row?: Element | null): void => {
  if (row?.hasAttribute('data-ts'))
    writeClass(row, 'ios-grouped', isGroupedWith(saidIn(row), saidIn(row.nextElementSibling)))
}

/**
 * A second row of the same side stands closer to the first. A style could say so with `+`,
 * but then the browser would style all rows anew whenever one comes above them.
 */
export const markContinued = (row: Element | null): void => {
  markGrouped(row?.previousElementSibling)
  if (!row?.matches('.msg, .ig')) return
  const before = row.previousElementSibling
  writeClass(row, 'cont', !!before?.matches('.msg, .ig') && before.matches('.me') === row.matches('.me'))
  writeClass(row, 'ios-joined', !!before?.matches('.ios-grouped'))
}

/** The newest message of each side shows its time. */
export const markNewest = (list: HTMLElement): void => {
  markGrouped(list.lastElementChild)
  for (const side of ['me', 'ai']) {
    let newest = list.lastElementChild
    while (newest && !newest.classList.contains(side)) newest = newest.previousElementSibling
    for (const row of list.querySelectorAll(`.newest.${side}`)) writeClass(row, 'newest', row === newest)
    if (newest) writeClass(newest, 'newest', true)
  }
}
