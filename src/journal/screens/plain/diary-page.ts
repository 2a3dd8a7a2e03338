import { html, nothing, render } from 'lit-html'
import { cutText, oneLine } from '#src/runtime/basics/text-rules'
import type { Note } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { createFieldKeeper } from '#src/ui/controls/field-keeper'
import { selectElement, writeText } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { addMarkup } from '#src/ui/late-screen'
import { callLocalApi } from '#src/ui/local-api'
import { ask, dialogs } from '#src/ui/overlays/dialog'
import { askToLeave } from '#src/ui/overlays/form-overlay'
import { hideOverlay, showOverlay } from '#src/ui/overlays/overlays'
import { pages } from '#src/ui/pages'
import { toLocalDate } from '#src/ui/text/dates'
import { isNativeApp } from '#src/ui/web-view/platform'
import { fieldsOf, fillFields, goOnAtEnter } from '../forms'
import { dayBlockHtml } from './day-block'
import markup from './diary-page.html?raw'
import './plain.css'

const PAGE = 'diary-page'
const SAVED_MS = 1200

const isOwn = ({ author }: Note): boolean => author !== 'character'

const refreshHome = () => Promise.all([pages.refreshDiaryCard(), pages.refreshSettingsHub()])

/** The user has one page a day. What roles wrote stands in the same list, to be read and never edited. */
export const createDiaryPage = (): (() => Promise<void>) => {
  addMarkup(markup)
  const form = selectElement<HTMLFormElement>('#diary-form')!
  const saveButton = selectElement<HTMLButtonElement>('#diary-save')!
  const unsaved = createFieldKeeper(form)
  form.addEventListener('keydown', goOnAtEnter)
  let diaryNotes: Note[] = []
  /** The page that the form was filled from or saved as. */
  let held: Note | undefined
  /** Whose journal this is; in the phone apps each role has one with the user. */
  let roleId = ''
  let unfoldedId = ''
  let savedSign: ReturnType<typeof setTimeout> | undefined

  const ownPageOf = (date: string) => {
    const own = diaryNotes.filter((note) => isOwn(note) && note.date === date)
    return own.find(({ id }) => id === held?.id) ?? own[0]
  }

  const count = () => writeText('diary-count', `${fieldsOf(form).content?.length} 字`)

  const fill = (note?: Note) => {
    held = note
    fillFields(form, { date: note?.date || toLocalDate(), title: note?.title ?? '', content: note?.content ?? '' })
    const lastAdded = Math.max(0, ...diaryNotes.filter(isOwn).map(({ createdAt }) => createdAt))
    unsaved.begin(roleId, `diary ${note?.id ?? ''}`, note ? 0 : lastAdded)
    count()
  }

  const hasUnsavedWords = () => {
    const typed = fieldsOf(form)
    return (['title', 'content'] as const).some((name) => {
      const words = typed[name]?.trim()
      return words && words !== held?.[name].trim()
    })
  }

  const turnTo = async (note?: Note) => {
    if (hasUnsavedWords() && !(await askToLeave())) return
    unsaved.drop()
    fill(note)
    selectElement(`#${PAGE}`)!.scrollTo({ top: 0, behavior: 'smooth' })
  }

  const unfold = ({ id }: Note) => {
    unfoldedId = unfoldedId === id ? '' : id
    drawList()
  }

  const remove = async ({ id }: Note) => {
    if (!(await ask({ title: '删除这一页日记？', yes: '删除', no: '取消', danger: true }))) return
    await callLocalApi(`/notes/${encodeURIComponent(id)}`, { method: 'DELETE' })
    await reload()
    await refreshHome()
  }

  const noteHtml = (note: Note) => {
    const unfolded = note.id === unfoldedId
    return html`
      <div class="plain-entry">
        <button
          class="diary-note"
          aria-expanded=${isOwn(note) ? nothing : unfolded}
          @click=${() => (isOwn(note) ? turnTo(note) : unfold(note))}
        >
          ${dayBlockHtml(note.date)}
          <span class="text">
            <b>${note.title || '没有标题的一天'}</b>
            <span class="note">${unfolded ? note.content : cutText(oneLine(note.content), 72) || '这一页还没有正文'}</span>
            ${isOwn(note) ? nothing : html`<span class="small">— ${note.authorName || 'TA'}</span>`}
          </span>
        </button>
        <button class="icon-button" aria-label="删除日记" @click=${() => attempt(() => remove(note), '没能删除')}>
          ${icon('close')}
        </button>
      </div>
    `
  }

  const drawList = () =>
    render(
      diaryNotes.length ? diaryNotes.map(noteHtml) : html`<p class="note">还没有日记。<br />今天可以成为第一页。</p>`,
      selectElement('#diary-list')!,
    )

  const reload = async () => {
    diaryNotes = await callLocalApi('/notes?kind=diary')
    drawList()
  }

  const save = async () => {
    const typed = fieldsOf(form)
    const content = typed.content?.trim()
    if (!content) return dialogs.alert('写一点今天发生的事吧')
    if (isNativeApp() && agent().getSettings().activeProfileId !== roleId) {
      await agent().switchProfile(roleId)
      await reload()
    }
    const date = typed.date || toLocalDate()
    const old = ownPageOf(date)
    if (old && old.id !== held?.id) {
      const note = `保存会替换《${old.title}》原来的内容。`
      if (!(await ask({ title: `${date} 已经有一页日记了`, note, yes: '替换', no: '取消', danger: true }))) return
    }
    const body = { kind: 'diary', date, title: typed.title?.trim() || `${date} 的日记`, content, id: old?.id }
    held = await callLocalApi('/notes', { method: 'POST', body })
    unsaved.drop()
    unsaved.begin(roleId, `diary ${held.id}`)
    writeText('diary-save', '已保存')
    clearTimeout(savedSign)
    savedSign = setTimeout(() => writeText('diary-save', '保存这一页'), SAVED_MS)
    await reload()
    await refreshHome()
  }

  form.addEventListener('input', count)
  form.addEventListener('submit', async (event) => {
    event.preventDefault()
    saveButton.disabled = true
    await attempt(save, '保存失败')
    saveButton.disabled = false
  })
  selectElement('#diary-new')!.addEventListener('click', () => turnTo())
  selectElement('#diary-close')!.addEventListener('click', async (event) => {
    if (!hasUnsavedWords()) return
    event.preventDefault()
    if (!(await askToLeave())) return
    unsaved.drop()
    fill()
    hideOverlay(PAGE)
  })
  window.addEventListener('beforeunload', (event) => {
    if (hasUnsavedWords()) event.preventDefault()
  })

  return async () => {
    await reload()
    // Words are still there when the page was sent away without a question.
    if (!hasUnsavedWords()) {
      roleId = agent().getSettings().activeProfileId
      fill(ownPageOf(toLocalDate()))
    }
    showOverlay(PAGE, { hidden: refreshHome, ofRole: isNativeApp() })
  }
}
