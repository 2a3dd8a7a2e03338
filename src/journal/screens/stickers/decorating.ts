import { selectElement } from '#src/ui/elements'
import { boundedPlacement } from '../../art/sticker-rules'
import type { JournalSticker } from '../../types'
import { type Book, redraw, say } from '../book/book'
import { openPalette } from './palette'
import { commitStickers, requireSurface, stickersOn } from './surface'

const layerArea = (space: string): DOMRect => selectElement(`.jn-layer[data-space=${space}]`)!.getBoundingClientRect()

/** The sticker where it is on the screen, but free to go anywhere on the paper. */
const ontoWholePage = (sticker: JournalSticker): JournalSticker => {
  if (sticker.space === 'page') return sticker
  const [from, to] = [layerArea('legacy'), layerArea('page')]
  const { x, y, size } = boundedPlacement(sticker)
  const moved: JournalSticker = {
    ...sticker,
    space: 'page',
    x: ((from.left - to.left) * 100 + x * from.width) / to.width,
    y: ((from.top - to.top) * 100 + y * from.height) / to.height,
    size: (size * from.width) / to.width,
  }
  return { ...moved, ...boundedPlacement(moved) }
}

export const startDecorating = async (book: Book): Promise<void> => {
  if (book.kind === 'calendar') return openPalette(book)
  requireSurface(book)
  // A page that still turns has no true measures.
  book.turning?.cancel()
  await book.turning?.finished
  if (stickersOn(book).some(({ space }) => space !== 'page'))
    await commitStickers(book, stickersOn(book).map(ontoWholePage))
  book.decorating = true
  book.selected = stickersOn(book).slice(-1)[0]?.id ?? ''
  say(book, '拖动贴纸移动位置 · 拖右下角缩放')
}

export const finishDecorating = (book: Book): void => redraw(book, '贴纸布局已保存')
