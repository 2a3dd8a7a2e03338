import { html, nothing, render, svg } from 'lit-html'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { chooseAction } from '#src/ui/overlays/action-sheet'
import { ask } from '#src/ui/overlays/dialog'
import { isOverlayShown } from '#src/ui/overlays/overlays'
import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'
import { groupAvatarHtml } from '#src/ui/pictures/avatar'
import { drawingHtml } from '#src/ui/pictures/drawing'
import { forgetDrafts } from '#src/ui/stored/drafts'
import { pinGroup, pinnedGroupId, unpinGroup } from '#src/ui/stored/pinned-group'
import type { GroupChat } from '../../types'
import { removeGroupBackground } from './background'

const setPinned = ({ id }: GroupChat, pinned: boolean) =>
  attempt(() => {
    if (pinned) pinGroup(id)
    else unpinGroup()
    showGroupChanges()
    showToast(pinned ? '已置顶到耳边' : '已取消置顶')
  }, '操作失败')

const dissolve = ({ id, title }: GroupChat) =>
  attempt(async () => {
    const note = '群里的消息会一起删除，无法恢复。'
    if (!(await ask({ title: `解散群聊「${title}」？`, note, yes: '解散', no: '取消', danger: true }))) return
    removeGroupBackground(id)
    forgetDrafts(id)
    await agent().deleteGroupChat(id).finally(showGroupChanges)
    showToast('群聊已解散')
  }, '解散失败')

const manage = (group: GroupChat) => {
  const pinned = group.id === pinnedGroupId()
  chooseAction(`管理「${group.title}」`, [
    { icon: 'pin', label: pinned ? '取消置顶' : '置顶到耳边', run: () => setPinned(group, !pinned) },
    { icon: 'bin', label: '解散群聊', danger: true, run: () => dissolve(group) },
  ])
}

const groupRow = (group: GroupChat) => html`
  <div class="home-role row" data-group-id=${group.id}>
    <button class="home-role-open" @click=${() => pages.openGroupChat(group.id)}>
      ${groupAvatarHtml(group.avatar, [...group.title][0])}
      <span class="text">
        <span class="home-role-name"
          ><span class="cut">${group.title}</span>${group.id === pinnedGroupId() ? html`<span class="tag">已置顶</span>` : nothing}</span
        >
        <span class="note">${group.memberIds.length} 名成员</span>
      </span>
    </button>
    <span class="badge" data-unread-badge="group:${group.id}" hidden></span>
    <button class="icon-button" aria-label="管理群聊" @click=${() => manage(group)}>${icon('more')}</button>
  </div>
`

const threeCups = drawingHtml(
  150,
  svg`<path fill="var(--t-lamp)" fill-opacity=".22" d="M154 50 96 133h158l-58-83z" />`,
  svg`
    <path d="M1 133h348M175 1v27M152 50a23 22 0 0 1 46 0z" />
    <path d="M116 109h25v14a10 10 0 0 1-10 10h-5a10 10 0 0 1-10-10zM116 113h-3a5 5 0 0 0 0 10h3" />
    <path d="M162 104h26v18a11 11 0 0 1-11 11h-4a11 11 0 0 1-11-11zM171 96c-3-4 3-7 0-11M179 96c-3-4 3-7 0-11" />
    <path d="M209 109h25v14a10 10 0 0 1-10 10h-5a10 10 0 0 1-10-10zM234 113h3a5 5 0 0 1 0 10h-3" />
  `,
)

const noGroups = html`
  <button class="home-first-chat empty-state" @click=${() => pages.openGroupCreate()}>
    ${threeCups}
    <span class="title voice">还没有群，拉一个试试</span>
    <span class="go">拉个群 ›</span>
  </button>
`

export const refreshGroupList = (): void => {
  const groups = agent().listGroupChats()
  render(groups.length ? groups.map(groupRow) : noGroups, selectElement('#home-group-list')!)
  pages.refreshUnreadBadges()
}

/** In the roster, and among the chats of the home, where one group may be pinned. Beneath a group's page they wait for it to go. */
export const showGroupChanges = (): void => {
  if (isOverlayShown('group-page')) return
  refreshGroupList()
  void pages.refreshConversationList()
}

export const startGroupList = (): void => {
  for (const name of ['morvik-groups-changed', 'morvik-group-message']) window.addEventListener(name, showGroupChanges)
}
