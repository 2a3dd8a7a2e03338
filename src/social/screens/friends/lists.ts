import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { homeAvatarHtml } from '#src/ui/pictures/avatar'
import { displayNameOf } from '../../server/reply-rules'
import type { FriendRequest } from '../../types'
import { nothingYet, onSubmit, ownAvatar, ownName, personAvatar, rowText, textField } from './parts'
import type { View } from './view'

const REQUEST_STATES = new Map([
  ['pending', '等待回应'],
  ['accepted', '已接受'],
  ['rejected', '已拒绝'],
  ['cancelled', '已撤回'],
])

/** One field and its button; the field is emptied when the work succeeded. */
const oneLineForm = (
  view: View,
  field: Parameters<typeof textField>[1],
  { action, done, run }: { action: string; done: string; run(value: string): Promise<boolean> },
) => {
  const submit = async (read: (name: string) => string) => {
    const value = read(field.name)
    if (!value || !(await run(value))) return
    if (view.typed.get(field.name)?.trim() === value) view.typed.delete(field.name)
    view.tell(done)
  }
  return html`
    <h2 class="section">${field.label}</h2>
    <form class="social-line" @submit=${onSubmit(view, submit)}>
      ${textField(view, field)}
      <button class="button slim" ?disabled=${view.client.state.busy}>${action}</button>
    </form>
  `
}

export const friendsTab = (view: View) => {
  const { client } = view
  const { friends, me } = client.state
  // What roles call the user stays with them.
  const name = me && !me.displayName.trim() ? `好友看到的名字是 ${me.handle}` : ownName(view)
  return html`
    <button class="row opens social-self" @click=${() => view.showTab('profile')}>
      ${ownAvatar(view)}
      <span class="text">
        <b class="title voice">我的资料</b>
        <span class="note">${name} · 点这里改昵称、头像和公开 ID</span>
      </span>
    </button>
    ${oneLineForm(
      view,
      { name: 'friend', label: '添加好友', max: 128, placeholder: '对方的公开 ID 或邀请码' },
      { action: '发送申请', done: '好友申请已发送', run: client.addFriend },
    )}
    <div class="social-rows">
      ${repeat(
        friends,
        ({ userId }) => userId,
        (friend) => {
          const name = displayNameOf(friend, '好友')
          return html`
            <button class="row opens" @click=${() => client.selectThread({ kind: 'dm', id: friend.userId, name })}>
              ${personAvatar(friend, '好友')}${rowText(name, '发消息')}
            </button>
          `
        },
      )}
      ${friends.length ? nothing : nothingYet('还没有好友，用 ID 或邀请码认识彼此', 'windows')}
    </div>
  `
}

export const groupsTab = (view: View) => {
  const { client } = view
  const { groups } = client.state
  return html`
    ${oneLineForm(
      view,
      { name: 'group', label: '创建群聊', max: 60, placeholder: '给群聊起个名字' },
      { action: '创建', done: '群聊已创建', run: client.createGroup },
    )}
    <div class="social-rows">
      ${repeat(
        groups,
        ({ id }) => id,
        ({ id, name }) => html`
          <button class="row opens" @click=${() => client.selectThread({ kind: 'group', id, name: name || '群聊' })}>
            <span class="avatar of-group">群</span>${rowText(name || '群聊', '一起聊聊')}
          </button>
        `,
      )}
      ${groups.length ? nothing : nothingYet('还没有群聊，创建一个邀请好友加入', 'table')}
    </div>
  `
}

export const requestsTab = ({ client }: View) => {
  const { incoming, outgoing, busy } = client.state
  const row = (side: 'from' | 'to') => (request: FriendRequest) => {
    const decide = (action: 'accept' | 'reject' | 'cancel', label: string) => html`
      <button
        class="button slim ${action === 'accept' ? '' : 'quiet'}"
        ?disabled=${busy}
        @click=${() => client.decide(request.id, action)}
      >${label}</button>
    `
    const choices = side === 'from' ? [decide('reject', '拒绝'), decide('accept', '接受')] : decide('cancel', '撤回')
    return html`
      <div class="row">
        ${personAvatar(request[side], '友')}
        ${rowText(displayNameOf(request[side]), REQUEST_STATES.get(request.status) ?? '已处理')}
        ${request.status === 'pending' ? choices : nothing}
      </div>
    `
  }
  return html`
    <h2 class="section">收到的申请</h2>
    <div>${incoming.length ? repeat(incoming, ({ id }) => id, row('from')) : nothingYet('还没有收到好友申请')}</div>
    <h2 class="section">发出的申请</h2>
    <div>${outgoing.length ? repeat(outgoing, ({ id }) => id, row('to')) : nothingYet('还没有发出的好友申请')}</div>
  `
}

const characterFriendsOf = (view: View, roleId: string) => {
  const { client } = view
  const { friends, characterFriends, busy } = client.state
  const add = async (read: (name: string) => string) => {
    if (!read('peer') || !(await client.addCharacterFriend(read('owner'), read('peer')))) return
    view.typed.delete('peer')
    view.tell('已添加角色好友')
  }
  return html`
    <p class="note social-own-id">
      我的角色 ID：<b>${roleId}</b>。双方主人先成为好友，再互加角色；点开对话可旁观。
    </p>
    <form class="card social-form" @submit=${onSubmit(view, add)}>
      <div class="pair">
        <label class="field">
          <span class="label">好友主人</span>
          <select class="input" name="owner" required>
            ${repeat(
              friends,
              ({ userId }) => userId,
              (friend) => html`<option value=${friend.userId}>${displayNameOf(friend)}</option>`,
            )}
          </select>
        </label>
        <label class="field">
          <span class="label">对方角色 ID</span>
          ${textField(view, { name: 'peer', label: '对方角色 ID', max: 128, required: true })}
        </label>
      </div>
      <button class="button wide" ?disabled=${busy}>添加角色好友</button>
    </form>
    <div class="social-rows">
      ${characterFriends.map((friend) => {
        const name = friend.name || '角色对话'
        return html`
          <button class="row opens" @click=${() => client.watchCharacter(friend.userId, friend.characterId, name)}>
            ${homeAvatarHtml('', name)}${rowText(name, `${displayNameOf(friend)} · 旁观对话`)}
          </button>
        `
      })}
      ${characterFriends.length ? nothing : nothingYet('还没有角色好友')}
    </div>
  `
}

export const charactersTab = (view: View) => {
  const { characterId } = view.client.state
  return html`
    <h2 class="section">选择我的角色</h2>
    <p class="note">选中后，名字、头像和人设会同步到服务器。</p>
    <div class="social-roles">
      ${view.settings().profiles.map(
        ({ id, character }) => html`
          <button aria-pressed=${id === characterId} @click=${() => view.client.selectCharacter(id)}>
            ${homeAvatarHtml(character.avatar, character.name || id)}
            <span class="cut">${id === characterId ? '✓ ' : ''}${character.name || id}</span>
          </button>
        `,
      )}
    </div>
    ${characterId ? characterFriendsOf(view, characterId) : nothing}
  `
}
