/*
 * Shows a role's diary inside the phone, with folding of long entries and deletion. Entries are
 * read from the agent at every draw, so a deletion or a diary event needs no local copy to be
 * updated. What the user has unfolded, and which entries show their delete button, is kept by id
 * for as long as the view lives.
 */
import { html, nothing, render } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { clockText, monthDayOf } from '#src/runtime/basics/date-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { icon } from '#src/ui/icons/icon'
import { ask } from '#src/ui/overlays/dialog'
import { showToast } from '#src/ui/overlays/toast'
import { phone } from '#src/ui/phone'
import { otherYear } from '#src/ui/text/dates'
import type { PhoneEntry } from '../../types'
import { type PhoneView, viewHeadHtml } from '../page/phone-view'
import { emptyDiaryHtml } from './empty'
import { growingList } from './growing-list'
import './records.css'

/**
 * In characters. An entry of exactly 120 is still shown whole and gets no button.
 */
const SHOWN_WHOLE = 120
/** What is folded away need not be laid out. */
const FILLS_THREE_LINES = 240

export const showDiary = (view: PhoneView): void => {
  const expanded = new Set<string>()
  const withMenu = new Set<string>()
  const entries = () => agent().getPhoneDiary(view.ownerId)

  // Set.delete answers whether the id was there, so one call either removes it or leads to adding
  // it.
  const toggle = (ids: Set<string>, id: string) => {
    if (!ids.delete(id)) ids.add(id)
    draw()
  }

  // Declining the question ends the work before anything is deleted or announced.
  const remove = (id: string) =>
    attempt(async () => {
      if (
        !(await ask({ title: '删掉这一篇日记？', note: '删掉之后无法恢复。', yes: '删除', no: '取消', danger: true }))
      )
        return
      await agent().deletePhoneDiaryEntry(view.ownerId, id)
      // Deleting the last entry leads back to the home instead of leaving an empty diary open.
      if (entries().length) draw()
      else view.goHome()
      showToast('已经删掉这一篇')
    }, '没能删掉这篇日记')

  const entryHtml = ({ id, content, createdAt }: PhoneEntry) => {
    const isLong = content.length > SHOWN_WHOLE
    // An entry of 300 characters starts folded and is cut at 240; once its id is in the set, the
    // full text is drawn.
    const folded = isLong && !expanded.has(id)
    return html`
      <article class="ph-diary-entry">
        <header>
          <time><b>${otherYear(createdAt, '年')}${monthDayOf(new Date(createdAt))}</b> ${clockText(createdAt)}</time>
          ${withMenu.has(id) ? html`<button class="button slim danger" @click=${() => remove(id)}>删除这一篇日记</button>` : nothing}
          <button class="icon-button" aria-label="更多操作" aria-expanded=${withMenu.has(id)} @click=${() => toggle(withMenu, id)}
            ><span class="sign">⋯${icon('more')}</span></button
          >
        </header>
        <p class="ph-diary-text ${folded ? 'folded' : ''}">${folded ? cutText(content, FILLS_THREE_LINES) : content}</p>
        ${isLong ? html`<button class="ph-diary-more" @click=${() => toggle(expanded, id)}>${folded ? '展开全文' : '收起'}</button>` : nothing}
      </article>
    `
  }

  const draw = () => {
    const all = soFar(entries())
    // Keyed by id, so that after a deletion the remaining entries keep their own elements.
    const list = all.length ? repeat(all, ({ id }) => id, entryHtml) : emptyDiaryHtml('还没写过日记')
    render(html`${viewHeadHtml(view, '日记本')}<div class="ph-records">${list}</div>`, view.place)
  }

  // Must follow draw and precede its first call, as each needs the other.
  const soFar = growingList(view, draw)
  draw()
  view.onLeave(phone().events.on('vemo-phone-diary-changed', draw))
}
