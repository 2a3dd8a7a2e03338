import { type JournalEntry, type JournalReadingPage, readingOrder, splitIntoPages } from '../../book/reading-rules'

const LINE = 30

/** How many characters of a box that overflows lie on its whole lines. Reading a layout is cheaper than making one. */
const signsWithin = (box: HTMLElement, height: number): number => {
  const text = box.firstChild as Text
  const limit = box.getBoundingClientRect().top + Math.floor((height + 1) / LINE) * LINE
  const sign = document.createRange()
  let [within, beyond] = [0, text.length]
  while (within < beyond) {
    const middle = Math.floor((within + beyond) / 2)
    sign.setStart(text, middle)
    sign.setEnd(text, middle + 1)
    if (sign.getBoundingClientRect().top < limit) within = middle + 1
    else beyond = middle
  }
  return [...text.data.slice(0, within)].length
}

/** Fits entries to a prose box. A text is measured once for each size of the box, so that a long journal stays quick. */
export const createPageFit = (root: HTMLElement) => {
  let measured = { size: '', slices: new Map<string, string[]>() }

  return (entries: JournalEntry[], prose: HTMLElement): JournalReadingPage[] => {
    const height = Math.max(LINE, prose.clientHeight)
    const size = `width: ${getComputedStyle(prose).width}; height: ${height}px`
    const known = measured.size === size ? measured.slices : undefined
    measured = { size, slices: new Map() }

    const box = document.createElement('div')
    box.className = 'jn-prose jn-measure'
    box.style.cssText = size
    const fits = (text: string) => {
      if (!box.parentNode) root.append(box)
      box.textContent = text
      return box.scrollHeight <= height + 1
    }
    const order = readingOrder(entries, (text) => {
      const slices = known?.get(text) ?? splitIntoPages(text, fits, () => signsWithin(box, height))
      measured.slices.set(text, slices)
      return slices
    })
    box.remove()
    return order
  }
}
