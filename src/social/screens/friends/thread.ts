import { html, nothing } from 'lit-html'
import { classMap } from 'lit-html/directives/class-map.js'
import { guard } from 'lit-html/directives/guard.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { MINUTE_MS } from '#src/runtime/basics/date-rules'
import { icon } from '#src/ui/icons/icon'
import { phone } from '#src/ui/phone'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import { formatDateTime } from '#src/ui/text/dates'
import { ownerNote } from '../../friends/screen-rules'
import { displayNameOf } from '../../server/reply-rules'
import type { ServerGroup, ServerMessage } from '../../types'
import { askAgain } from './connect'
import { characterAvatar, isMine, memberAvatar, nothingYet, personAvatar, rowText, waiting } from './parts'
import type { View } from './view'

const SAME_BREATH_MS = 5 * MINUTE_MS

const badge = (isCharacter: boolean) =>
  html`<span class="social-badge ${isCharacter ? 'of-role' : ''}">${isCharacter ? '角色' : '用户'}</span>`

const renderSocialMessage = (view: View, message: ServerMessage, previous?: ServerMessage) => {
  const { from, characterId, characterName } = message
  const at = Date.parse(message.at)
  const goesOn =
    previous?.from.userId === from.userId &&
    previous.characterId === characterId &&
    at - Date.parse(previous.at) < SAME_BREATH_MS
  return html`
    <div class=${classMap({ 'social-message': true, mine: isMine(view, message), 'goes-on': goesOn })}>
      ${characterId ? characterAvatar(view, { userId: from.userId, characterId, name: characterName }) : memberAvatar(view, from)}
      <div class="social-said">
        <p class="social-sender">
          ${badge(!!characterId)}
          <span class="cut"
            ><b>${characterId ? characterName || '角色' : displayNameOf(from)}</b
            >${characterId ? ` · ${displayNameOf(from)} 的角色` : ''}</span
          >
          <time>${at ? formatDateTime(at) : ''}</time>
        </p>
        <p class="social-bubble">${message.body}</p>
      </div>
    </div>
  `
}

export const history = (view: View) => {
  const { messages, hasMore, paging, loading } = view.client.state
  if (loading && !messages.length) return waiting('正在加载…')
  const older = html`
    <button class="chip social-start" ?disabled=${paging} @click=${view.client.loadOlder}>
      ${paging ? '正在加载…' : '加载更早消息'}
    </button>
  `
  return html`
    ${hasMore ? older : html`<p class="small social-start">这是对话的开始</p>`}
    ${repeat(
      messages,
      ({ id }) => id,
      (message, at) =>
        guard([message, messages[at - 1], view.settings()], () => renderSocialMessage(view, message, messages[at - 1])),
    )}
    ${messages.length ? nothing : nothingYet('还没有消息，打个招呼吧', 'table')}
  `
}

const memberBlock = (view: View, group: ServerGroup) => {
  const { client } = view
  const { me, friends, busy, thread } = client.state
  const isOwn = ({ userId }: { userId: string }) => userId === me?.userId
  const outsiders = friends.filter((friend) => !group.members.some(({ userId }) => userId === friend.userId))
  const rolesAtHome = view
    .settings()
    .profiles.filter(({ id }) => !group.characters.some((one) => isOwn(one) && one.characterId === id))

  const action = (label: string, done: string, run: () => Promise<boolean>) => html`
    <button class="button slim quiet" ?disabled=${busy} @click=${async () => (await run()) && view.tell(done)}>
      ${label}
    </button>
  `
  const bring = (roleId: string) => {
    askAgain()
    return client.bringCharacter(group.id, roleId)
  }
  const memoryButton = (localProfileId: string) => {
    const detail = { localProfileId, groupId: group.id, groupName: thread?.name || group.name }
    const open = () => phone().events.emit('vemo-open-group-memory', detail)
    return html`<button class="button slim quiet" @click=${open}>记忆与隐私</button>`
  }

  return html`
    <div class="social-members">
      <h2 class="section">群成员</h2>
      ${group.members.map(
        (member) => html`
          <div class="row">
            ${memberAvatar(view, member)}
            ${rowText(html`${badge(false)}${displayNameOf(member)}`)}
          </div>
        `,
      )}
      ${group.characters.map(
        (one) => html`
          <div class="row">
            ${characterAvatar(view, one)}
            ${rowText(html`${badge(true)}${one.name}`, ownerNote(group, one))}
            ${isOwn(one) ? memoryButton(one.characterId) : nothing}
          </div>
        `,
      )}
      <h2 class="section">邀请好友</h2>
      ${outsiders.map(
        (friend) => html`
          <div class="row">
            ${personAvatar(friend)}${rowText(displayNameOf(friend))}
            ${action('邀请加入', '已邀请好友加入', () => client.inviteFriend(group.id, friend.userId))}
          </div>
        `,
      )}
      ${outsiders.length ? nothing : nothingYet('好友都已在群内，或还没有好友')}
      <h2 class="section">带我的角色加入</h2>
      <p class="note">带入前会同步角色的名字、头像和人设；回复由服务器生成。</p>
      ${rolesAtHome.map(({ id, character }) => {
        const name = character.name || '未命名角色'
        return html`
          <div class="row">
            ${homeAvatarHtml(character.avatar, name)}${rowText(name)}
            ${action('带入群聊', '角色已加入群聊', () => bring(id))}
          </div>
        `
      })}
      ${rolesAtHome.length ? nothing : nothingYet('没有可加入的角色')}
    </div>
  `
}

const modelSyncHint = (view: View) => {
  const { me, group, modelSync } = view.client.state
  if (!modelSync || modelSync.status === 'synced') return nothing
  if (!group?.characters.some(({ userId }) => userId === me?.userId)) return nothing
  const pending = modelSync.status === 'pending'
  const sync = async () => {
    askAgain()
    if (await view.client.syncModelConfig()) view.tell('模型接口已同步，群里的角色现在可以回复了')
  }
  return html`
    <div class="social-hint">
      <p class="note">${modelSync.reason || '群里的角色要自动回复，需要先把你的模型接口同步到服务器（加密保存）。'}</p>
      <button class="button slim quiet" ?disabled=${pending} @click=${sync}>${pending ? '正在同步…' : '去同步'}</button>
    </div>
  `
}

/** It stays under the head, so that it is within reach however long the talk has grown. */
export const groupPanel = (view: View, membersOpen: boolean, toggle: () => void) => {
  const { group } = view.client.state
  return html`
    <button class="social-manage" aria-expanded=${membersOpen} @click=${toggle}>
      <b>${membersOpen ? '收起成员' : '成员与角色'}</b>${icon('down')}
      <span class="small">${group && `${group.members.length} 位用户 · ${group.characters.length} 个角色`}</span>
    </button>
    ${membersOpen && group ? memberBlock(view, group) : nothing}${modelSyncHint(view)}
  `
}
