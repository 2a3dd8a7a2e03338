import { html, nothing } from 'lit-html'
import { roleName } from '#src/runtime/role/role-rules'
import type { RoleProfile } from '#src/runtime/types'
import { agent, findRole } from '#src/ui/agent'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import type { GroupChat } from '../../types'

export const findGroup = (groupId: string | null): GroupChat | undefined =>
  agent()
    .listGroupChats()
    .find(({ id }) => id === groupId)

/** Without those that were deleted. */
export const membersOf = (group: GroupChat | undefined): RoleProfile[] =>
  group?.memberIds.flatMap((id) => findRole(id) ?? []) ?? []

export const faceOf = (role: RoleProfile) => homeAvatarHtml(role.character.avatar, roleName(role))

/** Face, name and signature, for a `.row`. */
export const memberHtml = (role: RoleProfile, remark = '') => html`
  ${faceOf(role)}
  <span class="text">
    <span class="cut">${roleName(role)}</span>
    <span class="note cut">${role.character.signature || '还没有个性签名'}</span>
    ${remark ? html`<span class="small">${remark}</span>` : nothing}
  </span>
`
