import { html } from 'lit-html'
import { messageOf } from '#src/runtime/basics/value-rules'
import { selectElement } from '#src/ui/elements'
import { callLocalApi } from '#src/ui/local-api'
import { ask } from '#src/ui/overlays/dialog'
import { isAndroid } from '#src/ui/web-view/platform'
import type { JournalEntry } from '../../book/reading-rules'
import { type Draft, draftPlace, isBlank, waitingPlace } from '../drafts'
import { fieldsOf } from '../forms'
import { type Book, lastPage, loadEntries, openSheet, pageOf, readAt, say } from './book'

const GIVE_UP = { title: '这页还没保存，放弃本次修改？', yes: '放弃', no: '继续编辑', danger: true }

const form = () => selectElement<HTMLFormElement>('#jn-editor')!

/**
 * The sheet for a new page, or for that one. Every letter is kept at once. On Android leaving saves; the iPhone saves by
 * the button alone, and asks before it gives words up.
 */
export const openEditor = (book: Book, entry?: JournalEntry, place = draftPlace(book.owner, entry?.id)): void => {
  const { id = '', date = book.day, title = '', content = '' } = entry ?? {}
  const { waiting } = place
  const stillThere = book.entries?.some((one) => one.id === waiting?.id)
  let saved: Draft = { id, date, title, content }
  let draft = waiting ? { ...waiting, id: stillThere ? waiting.id : '' } : saved
  let saving = false

  const isUnsaved = () =>
    !isBlank(draft) && (['date', 'title', 'content'] as const).some((name) => draft[name] !== saved[name])

  const keepDraft = () => {
    try {
      if (isUnsaved()) place.keep(draft)
      else place.drop()
    } catch {
      say(book, '草稿暂存失败，请先保存这一页')
    }
  }

  const save = async (): Promise<boolean> => {
    if (saving || !form().reportValidity()) return false
    saving = true
    book.paint()
    try {
      const page = await callLocalApi('/notes', { method: 'POST', body: { ...draft, kind: 'diary' } })
      saved = draft = { ...draft, id: page.id }
      place.drop()
      await loadEntries(book)
      book.status = '已保存'
      return true
    } catch (error) {
      book.status = isAndroid() ? `保存失败：${messageOf(error)}，正文已保留，请重试` : messageOf(error)
      return false
    } finally {
      saving = false
      book.layOut()
    }
  }

  const submit = async (event: Event) => {
    event.preventDefault()
    const isUnchanged = !isUnsaved() && !isBlank(draft)
    if (!saving && (isUnchanged || (await save()))) readAt(book, isAndroid() ? lastPage : pageOf(draft.id), '已保存')
  }

  const typed = () => {
    draft = { ...draft, ...fieldsOf(form()) }
    keepDraft()
  }

  const first = draft
  openSheet(book, {
    title: entry ? '编辑这一页' : '写下今天',
    action: isAndroid()
      ? () => html`<button class="button slim" form="jn-editor" ?disabled=${saving}>保存</button>`
      : undefined,
    body: () => html`
      <form class="jn-form" id="jn-editor" @submit=${submit} @input=${typed}>
        <input class="jn-editor-date" name="date" type="date" required max="9999-12-31" aria-label="日期" .value=${first.date} ?readonly=${saving} />
        <input class="jn-editor-title" name="title" maxlength="80" aria-label="标题" placeholder="给今天取个名字" .value=${first.title} ?readonly=${saving} />
        <textarea class="jn-editor-text" name="content" required maxlength="10000" aria-label="正文" placeholder="今天，想留下什么？" .value=${first.content} ?readonly=${saving}></textarea>
        <p class="help">你的正文会单独保存，他的署名便签不会覆盖它。</p>
        <button class="button wide" ?disabled=${saving}>保存这一页</button>
      </form>
    `,
    rescue: keepDraft,
    async mayLeave() {
      if (saving) return false
      if (isUnsaved() && isAndroid()) return save()
      if (isUnsaved() && !(await ask(GIVE_UP))) return false
      draft = saved
      place.drop()
      return true
    },
  })
  if (waiting) say(book, '已恢复未保存的草稿')
}

/** Goes on with words that were left unsaved, if there are any. */
export const resumeDraft = (book: Book): void => {
  const place = book.kind === 'shared' && waitingPlace(book.owner)
  if (!place) return
  const entry = book.entries?.find(({ id }) => id === place.waiting?.id)
  openEditor(book, entry, place)
}
