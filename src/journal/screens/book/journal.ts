import { render } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { agent } from '#src/ui/agent'
import { selectElement, writeAttribute, writeStyle } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { hideOverlay, setOverlayTheme, showOverlay } from '#src/ui/overlays/overlays'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { isFloralHomeOn } from '#src/ui/stored/floral-home'
import { toLocalDate } from '#src/ui/text/dates'
import { isAndroid } from '#src/ui/web-view/platform'
import { emptyJournalArt } from '../../art/sticker-rules'
import type { JournalReadingPage } from '../../book/reading-rules'
import type { JournalBook, StickerTarget } from '../../types'
import { finishDecorating, startDecorating } from '../stickers/decorating'
import {
  type Book,
  closeSheet,
  control,
  currentPage,
  loadEntries,
  type PageChoice,
  pageOf,
  readAt,
  redraw,
  sayFailure,
} from './book'
import { resumeDraft } from './editor'
import { frameHtml } from './frame'
import markup from './journal.html?raw'
import { createPageFit } from './page-fit'
import './journal.css'
import './sheets.css'
import '../stickers/stickers.css'

const ID = 'ios-journal'
const RESIZE_QUIET_MS = 200

/** The same slice of the same entry, or its last one when it now takes fewer pages. */
const samePlace =
  (page: JournalReadingPage | undefined): PageChoice =>
  (order) =>
    order.map(({ entry, part }) => entry.id === page?.entry.id && part <= page.part).lastIndexOf(true)

export const createJournal = () => {
  addMarkup(markup)
  const root = selectElement(`#${ID}`)!
  let shown: Book | undefined
  const pageFit = createPageFit(root, () => shown?.layOut())

  const close = () => hideOverlay(ID)

  const putAway = () => {
    const book = shown
    shown = undefined
    pageFit.stop()
    book?.sheet?.rescue?.()
    book?.invitation?.abort()
  }

  const newBook = (kind: JournalBook, owner: string, chosenDay?: string): Book => {
    const book: Book = {
      owner,
      kind,
      view: 'cover',
      order: [],
      index: 0,
      get day() {
        return chosenDay ?? toLocalDate()
      },
      set day(chosen) {
        chosenDay = chosen
      },
      month: (chosenDay ?? toLocalDate()).slice(0, 7),
      events: [],
      anniversaries: [],
      loads: 0,
      art: emptyJournalArt(),
      committing: false,
      decorating: false,
      selected: '',
      status: '正在翻开…',
      isOpen: () => shown === book,
      paint() {
        if (!book.isOpen()) return
        writeAttribute(root, 'data-style', book.art.style)
        if (isAndroid()) writeAttribute(root, 'aria-busy', String(book.committing))
        render(keyed(book, frameHtml(book, close)), root)
      },
      layOut(choose = samePlace(currentPage(book))) {
        book.paint()
        const prose = book.isOpen() && root.querySelector<HTMLElement>('.jn-prose')
        Object.assign(book, prose ? pageFit.fit(book.entries ?? [], prose, choose) : { order: [], index: 0 })
        book.paint()
      },
    }
    return book
  }

  /** The book keeps this height while a keyboard comes and goes, so that its pages need no new fitting. */
  const takeHeight = () => writeStyle(root, '--jn-height', `${root.clientHeight}px`)

  let resizing: ReturnType<typeof setTimeout> | undefined
  const followResize = () => {
    clearTimeout(resizing)
    resizing = setTimeout(() => {
      if (shown?.sheet || shown?.decorating) return followResize()
      takeHeight()
      shown?.layOut()
    }, RESIZE_QUIET_MS)
  }

  const stepBack = (): boolean => {
    const book = shown
    if (book) void control(book, () => (book.sheet ? closeSheet : book.decorating ? finishDecorating : close)(book))()
    return true
  }

  const hidden = () => {
    putAway()
    void pages.refreshDiaryCard()
    void pages.refreshSettingsHub()
  }

  const open = async (
    kind: JournalBook,
    given: string | undefined,
    begin: (book: Book) => unknown,
    day = kind === 'calendar' ? toLocalDate() : undefined,
  ) => {
    await agent().ready
    const active = agent().getSettings().activeProfileId
    // Pages and appointments are read and written for the active role alone.
    if (kind !== 'phone' && given && given !== active) throw new Error('切换到这个角色后，才能翻开你们的手账')
    if (shown?.sheet?.mayLeave && !(await shown.sheet.mayLeave())) return
    putAway()
    // It comes to the top, also from under the library.
    close()
    const book = newBook(kind, given || active, day)
    shown = book
    setOverlayTheme(root, isFloralHomeOn() ? 'floral' : 'minimal')
    takeHeight()
    book.paint()
    showOverlay(ID, { back: stepBack, hidden, isPlace: true, ofRole: 'always' })
    try {
      book.art = (await agent().readJournalArt(book.owner)) ?? book.art
      await loadEntries(book)
      redraw(book)
      if (book.isOpen()) await begin(book)
    } catch (error) {
      sayFailure(book, error)
    }
  }

  phone().events.on('vemo-journal-art-changed', async ({ owner }) => {
    const book = shown
    if (book?.owner !== owner) return
    try {
      const art = await agent().readJournalArt(book.owner)
      // A commit that is under way brings the whole record with it.
      if (art && !book.committing) book.art = art
      book.paint()
    } catch (error) {
      sayFailure(book, error)
    }
  })
  window.addEventListener('resize', followResize)
  const endTurning = () => shown?.turning?.cancel()
  phone().events.on('vemo-android-effects-changed', endTurning)
  document.addEventListener('visibilitychange', () => {
    endTurning()
    // An app in the background may be ended at any time.
    shown?.sheet?.rescue?.()
  })

  return {
    open: (kind: JournalBook, owner?: string) => open(kind, owner, resumeDraft),
    openTarget: ({ target = 'shared', book: cover = 'shared', entryId, page, date }: StickerTarget, owner?: string) =>
      open(
        target === 'cover' ? cover : target,
        owner,
        (book) => {
          if (target === 'shared' || target === 'phone') readAt(book, pageOf(entryId, page))
          return startDecorating(book)
        },
        (target === 'calendar' && date) || undefined,
      ),
  }
}
