import { html, nothing, type TemplateResult } from 'lit-html'
import { agent } from '#src/ui/agent'
import { icon } from '#src/ui/icons/icon'
import { isOverlayShown } from '#src/ui/overlays/overlays'
import { showPassingOverlay } from '#src/ui/overlays/passing-overlay'
import { homeAvatarHtml, userFaceHtml } from '#src/ui/pictures/avatar'
import { displayNameOf } from '../../server/reply-rules'
import { setBlocked } from '../moments-feed/actions'
import { withMention } from './feed-rules'
import { momentsTheme } from './look'

type Field = HTMLInputElement | HTMLTextAreaElement

const showSheet = (id: string, title: string, rows: TemplateResult[], wayOut: unknown) =>
  showPassingOverlay(html`
    <div class="sheet mp-sheet" id=${id} role="dialog" aria-modal="true" aria-label=${title} data-theme=${momentsTheme() ?? nothing}>
      <div class="panel">
        <p class="title">${title}</p>
        <div class="mp-sheet-rows">${rows}</div>
        ${wayOut}
      </div>
    </div>
  `)

const CANCEL = html`<button class="button wide quiet" data-close>取消</button>`

/** What waited for the server must not come up over another screen. */
const pageIsLeft = () => !isOverlayShown('moments-page')

export const focusAtEnd = (field: Field): void => {
  field.focus()
  field.setSelectionRange(field.value.length, field.value.length)
}

/** The chosen name comes into the field as if it was typed. */
export const openMentionPicker = (field: Field): void => {
  const { userProfile, character, profiles } = agent().getSettings()
  const people = [
    { name: (userProfile.name || character.userName).trim() || '你', face: userFaceHtml(true), note: '主界面名称' },
    ...profiles.map(({ character: { name, avatar } }) => ({
      name: name.trim(),
      face: homeAvatarHtml(avatar, name.trim(), true),
      note: '角色',
    })),
  ]
  const byName = new Map(people.filter(({ name }) => name).map((person) => [person.name, person]))
  const choose = (name: string) => {
    close()
    field.value = withMention(field.value, name)
    field.dispatchEvent(new Event('input'))
    focusAtEnd(field)
  }
  const rows = [...byName.values()].map(
    ({ name, face, note }) => html`
      <button class="row mp-person" @click=${() => choose(name)}>
        ${face}<b class="text cut">${name}</b><span class="small">${note}</span>
      </button>
    `,
  )
  const close = showSheet('ov-moment-mention', '选择要 @ 的人', rows, CANCEL)
}

/** A blocked person has no card left in the feed, so the way back is here. */
export const openBlockedPeople = async (): Promise<void> => {
  const { friends } = await agent().serverMomentTargets()
  if (pageIsLeft()) return
  const rowHtml = (userId: string) => {
    const friend = friends.find((one) => one.userId === userId)
    const name = displayNameOf(friend, agent().nameOfBlockedMomentUser(userId) || undefined)
    const restore = () => {
      close()
      return setBlocked(userId, false)
    }
    return html`
      <button class="row mp-person" @click=${restore}>
        ${homeAvatarHtml('', name)}<b class="text cut">${name}</b><span class="small mp-mention">恢复 TA 的朋友圈</span>
      </button>
    `
  }
  const close = showSheet('mp-blocked-sheet', '不看的人', agent().listBlockedMomentUsers().map(rowHtml), CANCEL)
}

export interface SheetItem {
  id: string
  label: string
  note?: string
  ticked: boolean
}

interface MomentSheet {
  title: string
  multi?: boolean
  items: SheetItem[]
  /** Of several choices it hears after every tap. */
  onDone(ids: string[]): void
}

export const openMomentSheet = ({ title, multi, items, onDone }: MomentSheet): void => {
  if (pageIsLeft()) return
  const ticked = new Set(items.filter((item) => item.ticked).map(({ id }) => id))
  const choose = (id: string, row: Element) => {
    if (!multi) {
      close()
      return onDone([id])
    }
    if (!ticked.delete(id)) ticked.add(id)
    row.setAttribute('aria-checked', String(ticked.has(id)))
    onDone([...ticked])
  }
  const rows = items.map(
    ({ id, label, note }) => html`
      <button
        class="row mp-choice"
        role=${multi ? 'checkbox' : 'radio'}
        aria-checked=${ticked.has(id)}
        @click=${(event: Event) => choose(id, event.currentTarget as Element)}
      >
        <span class="text"><span class="cut">${label}</span><span class="note cut">${note}</span></span>${icon('check')}
      </button>
    `,
  )
  const done = multi ? html`<button class="button wide" data-close>完成</button>` : nothing
  const close = showSheet('mp-vis-sheet', title, rows, done)
}
