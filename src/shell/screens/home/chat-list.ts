import { html, nothing, render, svg } from 'lit-html'
import type { Conversation } from '../../../agent/types'
import { cutText } from '../../../runtime/basics/text-rules'
import type { GroupChat } from '../../../social/types'
import { agent } from '../../../ui/agent'
import { selectElement } from '../../../ui/elements'
import { icon } from '../../../ui/icons/icon'
import { callLocalApi } from '../../../ui/local-api'
import { pages } from '../../../ui/pages'
import { DEFAULT_AVATAR, groupAvatarHtml, homeAvatarHtml } from '../../../ui/pictures/avatar'
import { drawingHtml } from '../../../ui/pictures/drawing'
import { pinnedGroupId } from '../../../ui/stored/pinned-group'
import { formatClock } from '../../../ui/text/dates'

const lamp = drawingHtml(
  150,
  svg`
    <defs>
      <linearGradient id="first-chat-light" x1="0" y1="0" x2="0" y2="1">
        <stop stop-color="var(--t-lamp)" stop-opacity=".5" />
        <stop offset="1" stop-color="var(--t-lamp)" stop-opacity=".1" />
      </linearGradient>
    </defs>
    <path fill="url(#first-chat-light)" d="M231 47 134 133h150L259 70z" />
  `,
  svg`
    <path d="M1 133h348" />
    <path d="M296 133v-3a4 4 0 0 1 4-4h22a4 4 0 0 1 4 4v3M311 126V70L274 41" />
    <path d="M227 49c-1-1-1-2 0-3l22-21c9-4 25 9 24 21l-9 26c-1 1-2 1-3 0z" />
    <path d="M156 104h30v17a12 12 0 0 1-12 12h-6a12 12 0 0 1-12-12zM186 109h4a6 6 0 0 1 0 12h-4" />
    <path d="M203 104h30v17a12 12 0 0 1-12 12h-6a12 12 0 0 1-12-12zM203 109h-4" />
    <path d="M166 95c-3-4 3-7 0-11M175 95c-3-4 3-7 0-11" />
    <path d="M52 133v-6h56v6M57 127v-7h48v7M62 120v-6h40v6" />
  `,
)

const firstChat = html`
  <button class="home-first-chat empty-state" id="home-first-chat" @click=${() => pages.newChat()}>
    ${lamp}
    <span class="title voice">还没有对话。</span>
    <span class="go">开始第一段对话 ›</span>
  </button>
`

const chatRow = (conversation: Conversation) => {
  const settings = agent().getSettings()
  const role = settings.profiles.find(({ id }) => id === conversation.characterId)?.character
  const name = (role?.name || conversation.characterName || settings.character.name).trim() || 'vemo'
  const picture = (role ? role.avatar : conversation.characterAvatar) || DEFAULT_AVATAR
  return html`
    <button class="home-chat-item row" data-conv-id=${conversation.id} @click=${() => pages.openConversation(conversation.id)}>
      ${homeAvatarHtml(picture, name, true)}
      <span class="text">
        <span class="home-chat-name"><span class="cut">${name}</span><span class="tag">在这里</span></span>
        <span class="home-chat-last note cut">${conversation.title || '未命名对话'}</span>
      </span>
      <span class="badge" data-unread-badge="conv:${conversation.id}" hidden></span>
      <time class="home-chat-time small figures">${formatClock(conversation.updatedAt || conversation.createdAt || Date.now())}</time>
    </button>
  `
}

const lastLineOf = ({ id, memberIds }: GroupChat): string => {
  const [last] = agent().getGroupMessages(id).slice(-1)
  if (!last) return `${memberIds.length} 名成员`
  return last.role === 'user' ? last.content : `${last.senderName || '成员'}：${last.content}`
}

const pinnedGroupRow = (group: GroupChat) => html`
  <button class="home-chat-item row" data-group-id=${group.id} @click=${() => pages.openGroupChat(group.id)}>
    ${groupAvatarHtml(group.avatar)}
    <span class="text">
      <span class="home-chat-name"
        ><span class="cut">${group.title}</span><span class="sign"> 📌${icon('pin')}</span><span class="tag">群聊</span></span
      >
      <span class="home-chat-last note cut">${cutText(lastLineOf(group), 30)}</span>
    </span>
    <span class="badge" data-unread-badge="group:${group.id}" hidden></span>
    <time class="home-chat-time small figures">${formatClock(group.updatedAt)}</time>
  </button>
`

const renderHomeChatList = (conversations: Conversation[]): void => {
  const pinned = agent()
    .listGroupChats()
    .find(({ id }) => id === pinnedGroupId())
  const rows = [pinned ? pinnedGroupRow(pinned) : nothing, conversations.map(chatRow)]
  render(pinned || conversations.length ? rows : firstChat, selectElement('#home-chat-list')!)
  pages.refreshUnreadBadges()
}

/** What cannot be read leaves the list as it is. */
export const refreshConversationList = async (): Promise<void> => {
  const list = await callLocalApi<Conversation[]>('/conversations').catch(() => null)
  if (list) renderHomeChatList(list)
}
