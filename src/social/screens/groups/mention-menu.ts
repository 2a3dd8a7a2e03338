import { html, render } from 'lit-html'
import { roleName } from '#src/runtime/role/role-rules'
import type { RoleProfile } from '#src/runtime/types'
import { fitHeight } from '#src/ui/controls/growing-field'
import { selectElement } from '#src/ui/elements'
import { mentionQuery } from '../../group-rules'
import { faceOf } from './people'

const MOST_OPTIONS = 8
const BLUR_MS = 120

/** Offers the members while an "@" word is typed into the field. */
export const createMentionMenu = (field: HTMLTextAreaElement, members: () => RoleProfile[]) => {
  const menu = selectElement('#gc-mention-menu')!
  let offered: RoleProfile[] = []

  const queryAtCaret = () => mentionQuery(field.value.slice(0, field.selectionStart))

  const offer = (roles: RoleProfile[]) => {
    offered = roles
    menu.hidden = !roles.length
    const option = (role: RoleProfile) =>
      html`<button @click=${() => insertGroupMention(role)}>${faceOf(role)}<span class="cut">@${roleName(role)}</span></button>`
    render(roles.map(option), menu)
  }

  /** False when it was not open. */
  const close = (): boolean => {
    const wasOpen = offered.length > 0
    offer([])
    return wasOpen
  }

  /** False when the caret has left the "@" word meanwhile. */
  const insertGroupMention = (role: RoleProfile): boolean => {
    const query = queryAtCaret()
    close()
    if (query === undefined) return false
    field.setRangeText(`@${roleName(role)} `, field.selectionStart - query.length - 1, field.selectionStart, 'end')
    field.focus()
    fitHeight(field)
    return true
  }

  const updateGroupMentionMenu = () => {
    const query = queryAtCaret()?.toLocaleLowerCase()
    const fitting =
      query === undefined ? [] : members().filter((role) => roleName(role).toLocaleLowerCase().includes(query))
    offer(fitting.slice(0, MOST_OPTIONS))
  }

  field.addEventListener('input', updateGroupMentionMenu)
  field.addEventListener('click', updateGroupMentionMenu)
  field.addEventListener('blur', () => setTimeout(() => document.activeElement === field || close(), BLUR_MS))

  return { close, takeFirst: (): boolean => Boolean(offered[0] && insertGroupMention(offered[0])) }
}
