import { messageOf } from '#src/runtime/basics/value-rules'
import { boundedPlacement } from '../../art/sticker-rules'
import type { JournalSticker } from '../../types'
import { type Book, type Drag, say } from '../book/book'
import { changeSticker } from './surface'

/** On the calendar's stage a press that stays this near only selects. */
const TAP_PX = 4

const gestureOf = (sticker: JournalSticker, press: PointerEvent, area: DOMRect): Drag['gesture'] => {
  const { x, y, size } = boundedPlacement(sticker)
  const across = (px: number) => (px / area.width) * 100
  const down = (px: number) => (px / area.height) * 100
  if (sticker.space !== 'page') {
    return ({ clientX, clientY }) =>
      Math.hypot(clientX - press.clientX, clientY - press.clientY) > TAP_PX
        ? { x: across(clientX - area.left), y: down(clientY - area.top) }
        : undefined
  }
  if (!(press.target as Element).closest('.jn-handle')) {
    return ({ clientX, clientY }) => ({ x: x + across(clientX - press.clientX), y: y + down(clientY - press.clientY) })
  }
  const fromCentre = ({ clientX, clientY }: PointerEvent) =>
    Math.hypot(clientX - area.left - (x * area.width) / 100, clientY - area.top - (y * area.height) / 100)
  return (event) => ({ size: (size * fromCentre(event)) / Math.max(1, fromCentre(press)) })
}

/** One pointer at a time moves or sizes a sticker. The record is written once, when it lets go. */
export const dragHandlers = (book: Book, sticker: JournalSticker) => {
  const heldBy = ({ pointerId }: PointerEvent) => (book.drag?.pointerId === pointerId ? book.drag : undefined)
  return {
    down(press: PointerEvent) {
      press.stopPropagation()
      if (book.committing || book.drag) return
      press.preventDefault()
      const element = (press.target as Element).closest('.jn-sticker')!
      const gesture = gestureOf(sticker, press, element.parentElement!.getBoundingClientRect())
      element.setPointerCapture(press.pointerId)
      book.selected = sticker.id
      book.drag = { stickerId: sticker.id, pointerId: press.pointerId, gesture }
      book.paint()
    },
    move(event: PointerEvent) {
      const drag = heldBy(event)
      if (!drag) return
      const change = drag.gesture(event)
      drag.shown = change && boundedPlacement({ ...sticker, ...change })
      book.paint()
    },
    async up(event: PointerEvent) {
      const drag = heldBy(event)
      if (!drag) return
      book.drag = undefined
      if (!drag.shown) return book.paint()
      await changeSticker(book, sticker.id, drag.shown).catch((error) => say(book, `贴纸未保存：${messageOf(error)}`))
    },
    cancel(event: PointerEvent) {
      if (!heldBy(event)) return
      book.drag = undefined
      book.paint()
    },
  }
}
