import { html, render } from 'lit-html'
import { messageOf } from '#src/runtime/basics/value-rules'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { addMarkup } from '#src/ui/late-screen'
import { callLocalApi } from '#src/ui/local-api'
import { ask, dialogs } from '#src/ui/overlays/dialog'
import { showOverlay } from '#src/ui/overlays/overlays'
import { pages } from '#src/ui/pages'
import type { DatedAnniversary } from '../../anniversary-rules'
import { fieldsOf, fillFields, goOnAtEnter } from '../forms'
import { loadAnniversaries, showAnniversaryBanner } from './anniversaries'
import markup from './anniversary-sheet.html?raw'
import './anniversary-sheet.css'

const SHEET = 'ov-anniv'

const distanceOf = ({ isToday, daysUntil }: DatedAnniversary): string =>
  isToday ? '（就是今天）' : daysUntil > 0 ? `（还有 ${daysUntil} 天）` : '（已过）'

const lineHtml = (anniversary: DatedAnniversary) => {
  const { id, title, isToday } = anniversary
  const remove = async () => {
    if (!(await ask({ title: `删除「${title}」？`, yes: '删除', no: '取消', danger: true }))) return
    await callLocalApi(`/anniversaries/${encodeURIComponent(id)}`, { method: 'DELETE' })
    await showChange()
  }
  return html`
    <li class=${isToday ? 'anniv-today' : ''}>
      <p><b>${isToday ? '✦ ' : ''}${title}</b><span class="note">${distanceOf(anniversary)}</span></p>
      <button class="icon-button" type="button" aria-label="删除「${title}」" @click=${() => attempt(remove, '没能删除')}>
        ${icon('close')}
      </button>
    </li>
  `
}

const drawList = async (): Promise<void> => {
  const all = await loadAnniversaries()
  if (all)
    render(all.length ? all.map(lineHtml) : html`<li class="note">还没有记下日子</li>`, selectElement('#anniv-list')!)
}

const showChange = () => Promise.all([drawList(), showAnniversaryBanner(), pages.refreshSettingsHub()])

export const createAnniversarySheet = (): (() => Promise<void>) => {
  addMarkup(markup)
  const form = selectElement<HTMLFormElement>('#anniv-form')!
  const add = selectElement<HTMLButtonElement>('#anniv-add')!
  form.addEventListener('keydown', goOnAtEnter)
  /** Whose days these are, also when another role's call is taken meanwhile. */
  let characterId = ''

  form.addEventListener('submit', async (event) => {
    event.preventDefault()
    const { title = '', date } = fieldsOf(form)
    if (!title.trim() || !date) return dialogs.alert('填一下名字和日期')
    add.disabled = true
    try {
      const repeat = selectElement<HTMLInputElement>('#anniv-repeat')!.checked
      await callLocalApi('/anniversaries', { method: 'POST', body: { characterId, title, date, repeat } })
      fillFields(form, { title: '', date: '' })
      await showChange()
    } catch (error) {
      await dialogs.alert(messageOf(error))
    }
    add.disabled = false
  })

  return async () => {
    characterId = agent().getSettings().activeProfileId
    await drawList()
    showOverlay(SHEET, { ofRole: true })
  }
}
