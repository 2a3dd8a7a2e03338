import { type JournalEntry, readingOrder, splitIntoPages } from '../../book/reading-rules'
import type { PageChoice } from './book'

const LINE = 30
const STINT_MS = 8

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

/**
 * Fits entries to a prose box. A text is measured once for each size of the box: the chosen page and its
 * neighbours at once, the rest of a long journal between frames, after which `onFitted` asks for a new order.
 */
export const createPageFit = (root: HTMLElement, onFitted: () => void) => {
  const box = document.createElement('div')
  box.className = 'jn-prose jn-measure'
  let size = ''
  let height = LINE
  let slices = new Map<string, string[]>()
  let waiting: string[] = []
  let nextStint: ReturnType<typeof setTimeout> | undefined

  const fits = (text: string) => {
    box.textContent = text
    return box.scrollHeight <= height + 1
  }

  const measure = (text: string) => {
    if (slices.has(text)) return
    root.append(box)
    slices.set(
      text,
      splitIntoPages(text, fits, () => signsWithin(box, height)),
    )
    box.remove()
  }

  const measureAWhile = () => {
    const end = performance.now() + STINT_MS
    while (waiting.length && performance.now() < end) measure(waiting.pop()!)
  }

  const goOn = () => {
    nextStint = setTimeout(() => {
      measureAWhile()
      if (waiting.length) goOn()
      else onFitted()
    })
  }

  return {
    fit(entries: JournalEntry[], prose: HTMLElement, choose: PageChoice) {
      clearTimeout(nextStint)
      height = Math.max(LINE, prose.clientHeight)
      const wanted = `width: ${getComputedStyle(prose).width}; height: ${height}px`
      if (wanted !== size) slices = new Map()
      size = box.style.cssText = wanted
      waiting = entries.map(({ content }) => content).filter((text) => !slices.has(text))
      measureAWhile()
      if (waiting.length) goOn()
      for (;;) {
        const order = readingOrder(entries, (text) => slices.get(text))
        const index = Math.max(0, Math.min(choose(order), order.length - 1))
        const near = order.slice(Math.max(0, index - 1), index + 2).filter(({ isUncut }) => isUncut)
        if (!near.length) return { order, index }
        for (const { text } of near) measure(text)
      }
    },
    stop: () => clearTimeout(nextStint),
  }
}
