import type { TemplateResult } from 'lit-html'
import { messageOf } from '#src/runtime/basics/value-rules'
import type { Anniversary, CalendarEvent } from '#src/runtime/types'
import { agent, findRole } from '#src/ui/agent'
import { selectElement } from '#src/ui/elements'
import { callLocalApi } from '#src/ui/local-api'
import { mergeJournalArt } from '../../art/merge-rules'
import type { JournalEntry, JournalReadingPage } from '../../book/reading-rules'
import { eventsBetween, localMoment, monthGrid } from '../../calendar/day-rules'
import type { JournalArt, JournalBook, StickerPlacement } from '../../types'
import { loadComingEvents } from '../coming-events'
import { forgetSavedDrafts } from '../drafts'

export interface Sheet {
  title: string
  body(): TemplateResult
  /** Stands beside the title. */
  action?(): TemplateResult
  /** The paper behind it stays in plain sight. */
  isClear?: boolean
  /** Asked before any other control acts; false keeps the sheet as it is. */
  mayLeave?(): Promise<boolean>
  /** The book or the whole app is going away without asking. */
  rescue?(): void
}

/** A sticker under a finger. */
export interface Drag {
  stickerId: string
  pointerId: number
  /** What the pointer makes of the sticker from where it is now; nothing while that counts as a tap. */
  gesture(event: PointerEvent): Partial<StickerPlacement> | undefined
  shown?: StickerPlacement
}

/** Picks a page of the reading order; -1 for the first. */
export type PageChoice = (order: JournalReadingPage[]) => number

/**
 * One opening of the journal: all that the screen shows. Every opening is a new one, so what comes late
 * changes a book that nobody sees any more.
 */
export interface Book {
  readonly owner: string
  kind: JournalBook
  view: 'cover' | 'read'
  /** Missing until they are loaded. */
  entries?: JournalEntry[]
  order: JournalReadingPage[]
  index: number
  /** Today, also after a night in the background, until another one is chosen. */
  day: string
  month: string
  events: CalendarEvent[]
  anniversaries: Anniversary[]
  loads: number
  art: JournalArt
  committing: boolean
  decorating: boolean
  selected: string
  drag?: Drag
  sheet?: Sheet
  status: string
  invitation?: AbortController
  turning?: { finished: Promise<unknown>; cancel(): void }

  isOpen(): boolean
  /** Shows the fields above as they stand. */
  paint(): void
  /** Fits the entries to the paper anew and paints; without a choice the reader stays at the same words. */
  layOut(choose?: PageChoice): void
}

export const roleNameOf = (book: Book): string => findRole(book.owner)?.character.name.trim() || 'TA'

export const titleOf = (book: Book): string =>
  ({ shared: '我们的手账', phone: `${roleNameOf(book)}的日记`, calendar: '我们的日历' })[book.kind]

export const currentPage = (book: Book): JournalReadingPage | undefined =>
  book.view === 'read' ? book.order[book.index] : undefined

export const say = (book: Book, status: string): void => {
  book.status = status
  book.paint()
}

export const sayFailure = (book: Book, error: unknown): void => say(book, messageOf(error) || '操作未完成，请重试')

export const openSheet = (book: Book, sheet: Sheet): void => {
  book.sheet = sheet
  say(book, '')
  selectElement('.jn-sheet')?.focus({ preventScroll: true })
}

export const closeSheet = (book: Book): void => {
  book.sheet = undefined
  if (!book.decorating) book.selected = ''
  book.paint()
}

/** The book at rest: no sheet, no decorating. */
export const redraw = (book: Book, status = '', choose?: PageChoice): void => {
  Object.assign(book, { sheet: undefined, decorating: false, selected: '', drag: undefined, status })
  book.layOut(choose)
}

export const readAt = (book: Book, choose: PageChoice, status = ''): void => {
  book.view = 'read'
  redraw(book, status, choose)
}

export const lastPage: PageChoice = (order) => order.length - 1

export const pageOf =
  (entryId: string | undefined, page = 0): PageChoice =>
  (order) =>
    order.findIndex(({ entry, part, isUncut }) => entry.id === entryId && (part === page || isUncut))

/** What a control of the journal does: it waits its turn, and its failure goes to the status line. */
export const control = (book: Book, action: () => unknown) => async (): Promise<void> => {
  if (book.committing) return
  try {
    if (book.sheet?.mayLeave && !(await book.sheet.mayLeave())) return
    if (book.isOpen()) await action()
  } catch (error) {
    sayFailure(book, error)
  }
}

const readEntries = async ({ kind, owner }: Book): Promise<JournalEntry[]> => {
  if (kind === 'phone') return agent().getPhoneDiary(owner)
  const notes = await callLocalApi('/notes?kind=diary')
  return notes.filter(({ characterId }) => !characterId || characterId === owner)
}

export const loadEntries = async (book: Book): Promise<void> => {
  const mine = ++book.loads
  const entries = await readEntries(book)
  if (mine !== book.loads) return
  book.entries = entries
  if (book.kind === 'shared') forgetSavedDrafts(book.owner, entries)
  if (book.kind !== 'calendar') return
  const days = monthGrid(book.month).map(({ date }) => date)
  // First, since the phone may refuse its calendar.
  const anniversaries = await callLocalApi('/anniversaries')
  if (mine === book.loads) book.anniversaries = anniversaries
  const events = await callLocalApi(eventsBetween(localMoment(days[0]!), localMoment(days.pop()!, '23:59:59')))
  if (mine === book.loads) book.events = events
  loadComingEvents().catch((error) => console.warn('[journal]', error))
}

/** Shows the change at once and stores it, merged with what the role has added meanwhile. A failure takes it back. */
export const commitJournalArt = async (book: Book, next: JournalArt, replace = false): Promise<void> => {
  const base = book.art
  Object.assign(book, { art: next, committing: true })
  book.paint()
  let stored = base
  try {
    stored = await agent().updateJournalArt(book.owner, (art) => (replace ? next : mergeJournalArt(base, next, art)))
  } finally {
    if (book.art === next) book.art = stored
    book.committing = false
    book.paint()
  }
  if (!book.isOpen()) throw new Error('页面已切换')
}
