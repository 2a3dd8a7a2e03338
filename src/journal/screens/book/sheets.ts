import { html, nothing } from 'lit-html'
import { cutText } from '#src/runtime/basics/text-rules'
import { agent } from '#src/ui/agent'
import { readTextFile } from '#src/ui/controls/files'
import { icon } from '#src/ui/icons/icon'
import type { IconName } from '#src/ui/icons/names'
import { callLocalApi } from '#src/ui/local-api'
import { ask } from '#src/ui/overlays/dialog'
import { pages } from '#src/ui/pages'
import { phone } from '#src/ui/phone'
import { checkBackupSize, readArtBackup } from '../../art/backup-rules'
import { dayOf, type JournalEntry, topLevelEntries } from '../../book/reading-rules'
import type { JournalArt } from '../../types'
import { filePickHtml } from '../forms'
import { drawingHtml } from '../stickers/layers'
import {
  type Book,
  closeSheet,
  commitJournalArt,
  control,
  loadEntries,
  openSheet,
  pageOf,
  readAt,
  redraw,
  roleNameOf,
  say,
} from './book'
import { openEditor } from './editor'

/** Asks the role, in its chat, for a page of its own or for a note under that one. */
const invite = async (book: Book, entry?: JournalEntry): Promise<void> => {
  if (book.invitation) throw new Error('等他写完这一页')
  book.invitation = new AbortController()
  book.status = '邀请已送出，等他写下这一天…'
  closeSheet(book)
  try {
    await pages.sayInChat({
      message: entry
        ? `请给我的日记《${entry.title || '这一天'}》留一张你署名的便签。`
        : `请在我们的共同手账里，写一篇 ${book.day} 的日记。`,
      journal: entry ? { entryId: entry.id } : { date: book.day },
      waiting: '请他写',
      signal: book.invitation.signal,
    })
    await loadEntries(book)
    // The user may be writing or decorating by now, and goes on with it.
    book.status = '已收到回复；实际写入的日记会出现在目录里。'
    book.layOut()
  } finally {
    book.invitation = undefined
  }
}

const deleteEntry = async (book: Book, { id }: JournalEntry): Promise<void> => {
  const { owner, index } = book
  const sure = await ask({ title: '删除这一篇日记？', note: '此操作无法撤销。', yes: '删除', no: '取消', danger: true })
  if (!sure || !book.isOpen()) return
  if (book.kind === 'phone') {
    await agent().deletePhoneDiaryEntry(owner, id)
    phone().events.emit('vemo-phone-diary-changed', { owner })
  } else {
    await callLocalApi(`/notes/${encodeURIComponent(id)}`, { method: 'DELETE' })
  }
  await loadEntries(book)
  redraw(book, '', () => index)
}

const rowHtml = (book: Book, sign: IconName, label: string, action: () => unknown) => html`
  <button class="row ${sign === 'bin' ? 'jn-danger' : ''}" @click=${control(book, action)}>
    ${icon(sign)}<span class="text">${label}</span>
  </button>
`

export const openEntryMenu = (book: Book, entry: JournalEntry): void =>
  openSheet(book, {
    title: '这一页',
    body: () => html`
      ${
        book.kind === 'shared' && entry.author !== 'character'
          ? [
              rowHtml(book, 'pen', '编辑我的正文', () => openEditor(book, entry)),
              rowHtml(book, 'chat', '请他留张便签', () => invite(book, entry)),
            ]
          : nothing
      }
      ${book.kind === 'shared' ? rowHtml(book, 'book', '请他写一页', () => invite(book)) : nothing}
      ${rowHtml(book, 'bin', '删除这一篇', () => deleteEntry(book, entry))}
    `,
  })

export const openContents = (book: Book): void => {
  const unsigned = book.kind === 'phone' ? roleNameOf(book) : '以前的日记'
  const showCover = () => {
    book.view = 'cover'
    redraw(book)
  }
  const entryHtml = (entry: JournalEntry) => html`
    <button class="row opens jn-bookmark" @click=${control(book, () => readAt(book, pageOf(entry.id)))}>
      <span class="text">
        <span class="small">${dayOf(entry)} · ${entry.authorName || unsigned}</span>
        <b class="cut">${entry.title || cutText(entry.content, 24)}</b>
      </span>
    </button>
  `
  openSheet(book, {
    title: '书签 · 按日期翻阅',
    body: () => html`
      ${rowHtml(book, 'left', '回到封面', showCover)}
      ${book.entries?.length ? topLevelEntries(book.entries).map(entryHtml) : html`<p class="jn-nothing">还没有日记。</p>`}
      ${
        book.kind === 'shared'
          ? html`<div class="jn-foot"><button class="button wide" @click=${control(book, () => invite(book))}>请他写一页</button></div>`
          : nothing
      }
    `,
  })
}

const exportArt = async (book: Book): Promise<void> => {
  await agent().shareJournalArt(book.owner)
  say(book, '请在分享面板中存储备份')
}

const importArt = async (book: Book, file: File): Promise<void> => {
  checkBackupSize(file.size)
  const art = readArtBackup(await readTextFile(file), () => crypto.randomUUID())
  const question = { title: '用备份替换本角色当前的手账装饰？', note: '日记正文不会改变。', yes: '替换', no: '取消' }
  if (!book.isOpen() || !(await ask(question)) || !book.isOpen()) return
  await commitJournalArt(book, art, true)
  redraw(book, '装饰已恢复')
}

export const openStyleSheet = (book: Book): void => {
  const styleHtml = (style: JournalArt['style'], sample: unknown, name: string, line: string) => html`
    <button
      class="jn-style"
      data-sample=${style}
      aria-pressed=${book.art.style === style}
      @click=${control(book, async () => {
        await commitJournalArt(book, { ...book.art, style })
        redraw(book)
      })}
    >
      <span class="jn-sample">${sample}</span><b>${name}</b><span class="small">${line}</span>
    </button>
  `
  openSheet(book, {
    title: '你的手账文具',
    body: () => html`
      <div class="pair">
        ${styleHtml('plain', 'Aa', '素纸', '把空白留给你')}
        ${styleHtml('decorated', drawingHtml('bow'), '奶油手账', '一点点日常装饰')}
      </div>
      <div class="actions">
        <button class="button quiet" @click=${control(book, () => exportArt(book))}>导出装饰备份</button>
        ${filePickHtml('恢复装饰备份', '.json,application/json', (file) => control(book, () => importArt(book, file))())}
      </div>
      <p class="help">装饰备份含本角色的照片贴纸与排版；日记正文仍使用 Vemo 的聊天数据备份。</p>
    `,
  })
}
