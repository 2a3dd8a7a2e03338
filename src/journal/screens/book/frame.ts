import { html, nothing } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { icon } from '#src/ui/icons/icon'
import { finishDecorating, startDecorating } from '../stickers/decorating'
import { openPalette } from '../stickers/palette'
import { openPlacement } from '../stickers/placement'
import { type Book, closeSheet, control, type Sheet, titleOf } from './book'
import { openEditor } from './editor'
import { monthHtml, openDayPage, openEventForm } from './month'
import { coverHtml, readingHtml } from './reading'
import { openContents, openStyleSheet } from './sheets'

type Tool = [label: string, run: (book: Book) => unknown, leads?: boolean]

const toolsOf = ({ kind, view, decorating }: Book): Tool[] => {
  if (decorating)
    return [
      ['＋ 贴一张', openPalette],
      ['调整', openPlacement],
      ['完成', finishDecorating, true],
    ]
  if (kind === 'calendar')
    return [
      ['＋ 约定', openEventForm, true],
      ['贴一张', openPalette],
      ['当天手账', openDayPage],
    ]
  const reading: Tool[] = [
    ['目录', openContents],
    ['编辑贴纸', startDecorating],
  ]
  return kind === 'phone' ? reading : [...reading, ['＋ 写一页', openEditor, view === 'read']]
}

const mainHtml = (book: Book) => {
  if (!book.entries) return nothing
  if (book.kind === 'calendar') return monthHtml(book)
  return book.view === 'cover' ? coverHtml(book) : readingHtml(book)
}

const sheetHtml = (book: Book, sheet: Sheet) => {
  const dismiss = control(book, () => closeSheet(book))
  return html`
    <div class="jn-modal ${sheet.isClear ? 'jn-clear' : ''}">
      <div class="jn-scrim" @click=${dismiss}></div>
      <div class="jn-sheet" tabindex="-1" role="dialog" aria-modal="true" aria-label=${sheet.title}>
        <header class="jn-sheet-head">
          <h2>${sheet.title}</h2>
          ${sheet.action?.()}
          <button class="icon-button" data-act="dismiss" aria-label="关闭" @click=${dismiss}>${icon('close')}</button>
        </header>
        <p class="jn-sheet-status" role="status">${book.status || nothing}</p>
        <div class="jn-sheet-body">${sheet.body()}</div>
      </div>
    </div>
  `
}

export const frameHtml = (book: Book, close: () => void) => html`
  <div class="jn-desk" ?inert=${Boolean(book.sheet)}>
    <header class="jn-head">
      <button class="icon-button" data-act="close" aria-label="返回" ?disabled=${book.decorating} @click=${control(book, close)}>
        ${icon('back')}
      </button>
      <div>
        <small class="jn-caption">${book.kind === 'phone' ? 'PRIVATE JOURNAL' : 'DAYS WITH YOU'}</small>
        <h1 class="cut">${titleOf(book)}</h1>
      </div>
      <button
        class="icon-button"
        aria-label="手账样式"
        ?disabled=${book.decorating}
        @click=${control(book, () => openStyleSheet(book))}
      >${icon('half')}</button>
    </header>
    <div class="jn-main ${book.kind !== 'calendar' && book.view === 'read' ? 'jn-main-reading' : ''}">${mainHtml(book)}</div>
    <p class="jn-status" role="status"><span>${book.status}</span></p>
    <footer class="jn-tools">
      ${toolsOf(book).map(
        ([label, run, leads]) => html`
          <button
            class="button ${leads ? '' : 'quiet'}"
            data-act=${run === finishDecorating ? 'finish-decoration' : nothing}
            @click=${control(book, () => run(book))}
          >${label}</button>
        `,
      )}
    </footer>
  </div>
  ${book.sheet ? keyed(book.sheet, sheetHtml(book, book.sheet)) : nothing}
`
