import { html } from 'lit-html'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { reducedEffectsActive } from '#src/ui/web-view/render'
import { runAnimations } from '#src/ui/web-view/run-animations'
import { dayOf, type JournalReadingPage, topLevelEntries } from '../../book/reading-rules'
import { bowHtml, legacyLayerHtml, pageLayerHtml } from '../stickers/layers'
import { type Book, control, currentPage, lastPage, readAt, redraw, roleNameOf, titleOf } from './book'
import { openEntryMenu } from './sheets'

const SWIPE_PX = 55

/** Lies there until the entries are fitted to it. */
const BLANK: JournalReadingPage = {
  entry: { id: '', content: '', createdAt: 0 },
  text: '',
  part: 0,
  total: 1,
  reply: false,
}

export const coverHtml = (book: Book) => html`
  <div class="jn-cover">
    <small class="jn-caption">${new Date().getFullYear()} · VOL. 01</small>
    <h2 class=${titleOf(book).length > 6 ? 'jn-long' : ''}>${titleOf(book)}</h2>
    <p class="jn-cover-line">${book.kind === 'phone' ? '有些话，留在这里。' : '把平凡的日子，慢慢收藏。'}</p>
    <div class="jn-cover-art">${bowHtml(book)}${legacyLayerHtml(book)}</div>
    <button
      class="button jn-open"
      aria-label="翻开日记 ↗"
      ?disabled=${book.decorating}
      @click=${control(book, () => readAt(book, lastPage))}
    >翻开日记${icon('arrow')}</button>
    <p class="jn-count">${book.kind === 'phone' ? '' : `和${roleNameOf(book)}的 `}${topLevelEntries(book.entries ?? []).length} 篇记忆</p>
    ${pageLayerHtml(book)}
  </div>
`

const turnPage = (book: Book, step: 1 | -1): void => {
  const index = book.index + step
  if (book.decorating || !book.order[index]) return
  book.turning?.cancel()
  book.index = index
  redraw(book)
  // On a phone that lies on its side the arrows are below the words, and the next page begins with them.
  const main = selectElement('.jn-main')!
  main.scrollTop = Math.min(main.scrollTop, selectElement('.jn-prose')!.offsetTop)
  const transform = [12 * step, 0].map((degrees) => `perspective(1000px) rotateY(${degrees}deg)`)
  book.turning = runAnimations(
    [[selectElement('.jn-paper')!, { opacity: [0.25, 1], transform }, { duration: 260, easing: 'ease-out' }]],
    { reduced: reducedEffectsActive() || window.matchMedia('(prefers-reduced-motion: reduce)').matches },
  )
}

let pressed: PointerEvent | undefined

const swipe = (book: Book, { pointerId, clientX, clientY }: PointerEvent): void => {
  if (pressed?.pointerId !== pointerId) return
  const [across, down] = [clientX - pressed.clientX, clientY - pressed.clientY]
  pressed = undefined
  if (Math.abs(across) <= Math.max(SWIPE_PX, 1.5 * Math.abs(down))) return
  void control(book, () => turnPage(book, across < 0 ? 1 : -1))()
}

const bylineOf = (book: Book, { entry, part }: JournalReadingPage): string => {
  const signed = entry.authorName || (entry.author === 'character' ? 'TA' : '以前的日记')
  return `${book.kind === 'phone' ? roleNameOf(book) : signed}${part ? ' · 续页' : ''}`
}

/** The title keeps its height whatever its length: every page then holds the same number of lines. */
const titleHtml = ({ entry, reply }: JournalReadingPage) => {
  const title = reply ? '留给你的便签' : entry.title || '这一天'
  const width = title.length - (title.match(/[ -~]/g)?.length ?? 0) * 0.4
  return html`<h2 class=${width > 13 ? 'jn-longer' : width > 10 ? 'jn-long' : ''}><span>${title}</span></h2>`
}

// Pointer handlers are properties throughout the journal: old web views without pointer events call them for touches.
const paperHtml = (book: Book, page: JournalReadingPage) => html`
  <article
    class="jn-paper ${page.reply ? 'jn-reply' : ''}"
    .onpointerdown=${(event: PointerEvent) => {
      pressed = event
    }}
    .onpointerup=${(event: PointerEvent) => swipe(book, event)}
  >
    <div class="jn-paper-top">
      <time>${dayOf(page.entry)}</time>
      <button
        class="icon-button"
        aria-label="日记操作"
        ?disabled=${book.decorating}
        @click=${control(book, () => openEntryMenu(book, page.entry))}
      >${icon('more')}</button>
    </div>
    ${titleHtml(page)}
    <p class="jn-byline">${bylineOf(book, page)}</p>
    <div class="jn-prose">${page.text}</div>
    <div class="jn-strip">${bowHtml(book)}${legacyLayerHtml(book)}</div>
    <p class="jn-folio">${page.reply ? '一张回信' : `${page.part + 1} / ${page.total}`}</p>
    ${pageLayerHtml(book)}
  </article>
`

const arrowHtml = (book: Book, step: 1 | -1) => html`
  <button
    class="icon-button"
    aria-label=${step > 0 ? '下一页' : '上一页'}
    ?disabled=${book.decorating || !book.order[book.index + step]}
    @click=${control(book, () => turnPage(book, step))}
  >${icon(step > 0 ? 'right' : 'left')}</button>
`

const positionOf = ({ index, order }: Book): string =>
  order.some(({ isUncut }) => isUncut) ? '· · ·' : `${index + 1} / ${order.length}`

export const readingHtml = (book: Book) =>
  book.entries?.length
    ? html`
        ${paperHtml(book, currentPage(book) ?? BLANK)}
        <nav class="jn-pagination">
          ${arrowHtml(book, -1)}<span>${positionOf(book)}</span>${arrowHtml(book, 1)}
        </nav>
      `
    : html`
        <article class="jn-paper jn-blank">
          <p class="say">今天，可以是第一页。</p>
          <p class="jn-byline">写下日常，也给回忆留一点空白。</p>
          <div class="jn-ruled"></div>
          <div class="jn-strip">${bowHtml(book)}</div>
        </article>
      `
