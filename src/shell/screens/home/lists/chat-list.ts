import { html, nothing, render, svg } from 'lit-html'
import type { Conversation } from '#src/agent/types'
import { plainWords } from '#src/chat/text/markdown-rules'
import { BEGUN_BY_ROLE } from '#src/presence/unprompted/occasion-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import type { GroupChat } from '#src/social/types'
import { agent, noChatYet } from '#src/ui/agent'
import { selectElement } from '#src/ui/elements'
import { icon } from '#src/ui/icons/icon'
import { callLocalApi } from '#src/ui/local-api'
import { pages } from '#src/ui/pages'
import { avatarOf, groupAvatarHtml, homeAvatarHtml } from '#src/ui/pictures/avatar'
import { drawingHtml } from '#src/ui/pictures/drawing'
import { pinnedGroupId } from '#src/ui/stored/pinned-group'
import { isIos } from '#src/ui/web-view/platform'
import { chatTimeLabel, groupLine, type HomeChat, type RecentChat, recentChats } from '../../../home-chat-rules'
import { openHomePanel } from '../../navigation/navigation'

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

/** The words stand first: on a small phone the picture lies half below the tab bar. */
const firstChat = () => html`
  <button class="home-first-chat empty-state" id="home-first-chat" @click=${() => pages.newChat()}>
    <span class="title voice">${noChatYet()}。</span>
    <span class="go">开始第一段对话 ›</span>
    ${lamp}
  </button>
`

const conversationChat = (conversation: Conversation): HomeChat => {
  const settings = agent().getSettings()
  const role = settings.profiles.find(({ id }) => id === conversation.characterId)?.character
  const name = (role?.name || conversation.characterName || settings.character.name).trim()
  return {
    kind: 'conv',
    id: conversation.id,
    name: name || 'vemo',
    avatar: avatarOf({ avatar: role ? role.avatar : conversation.characterAvatar, name }),
    line: plainWords(conversation.title) || '未命名对话',
    updatedAt: conversation.updatedAt || conversation.createdAt,
  }
}

const groupChat = ({ id, title, avatar = '', memberIds, updatedAt }: GroupChat): HomeChat => {
  const [last] = agent().getGroupMessages(id).slice(-1)
  const line = last ? cutText(groupLine(last), 30) : `${memberIds.length} 名成员`
  return { kind: 'group', id, name: title, avatar, line, updatedAt }
}

export const openHomeChat = ({ kind, id }: HomeChat): Promise<void> =>
  kind === 'group' ? pages.openGroupChat(id) : pages.openConversation(id)

const MARKS = {
  conv: html`<span class="tag">在这里</span>`,
  group: html`<span class="sign"> 📌${icon('pin')}</span><span class="tag">群聊</span>`,
}

/** With `recent` it is the iPhone's card of the newest chat. */
const chatRow = (chat: HomeChat, recent?: RecentChat) => {
  const { kind, id, name, avatar } = chat
  const now = Date.now()
  const time = chatTimeLabel(recent ? recent.saidAt : chat.updatedAt || now, now)
  return html`
    <button
      class="home-chat-item row ${recent ? 'ios-recent-card card' : ''}"
      id=${recent ? 'ios-recent-card' : nothing}
      data-conv-id=${kind === 'conv' ? id : nothing}
      data-group-id=${kind === 'group' ? id : nothing}
      @click=${() => openHomeChat(chat)}
    >
      ${kind === 'group' ? groupAvatarHtml(avatar) : homeAvatarHtml(avatar, name, true)}
      <span class="text">
        <span class="home-chat-name"><span class="cut">${name}</span>${recent ? nothing : MARKS[kind]}</span>
        <span class="home-chat-last note cut">${recent ? cutText(recent.message, 120) : chat.line}</span>
      </span>
      <span class="badge" data-unread-badge="${kind}:${id}" hidden></span>
      <time class="home-chat-time small figures">${time}</time>
    </button>
  `
}

const noRecentChat = () => html`
  <button class="ios-recent-card card row empty" id="ios-recent-card" @click=${() => pages.newChat()}>
    <span class="text"><span class="title voice">${noChatYet()}</span><span class="note">开始第一段对话 ›</span></span>
  </button>
`

let chats: HomeChat[] = []
/** On the iPhone the list has a page of its own, and costs nothing until somebody asks for that. */
let listWasOpened = false

export const homeChats = (): HomeChat[] => chats

const renderHomeChats = (): void => {
  if (isIos()) {
    const [recent] = recentChats(chats, agent())
    render(recent ? chatRow(recent.chat, recent) : noRecentChat(), selectElement('#ios-recent-place')!)
  }
  if (!isIos() || listWasOpened) {
    render(
      html`<div id="home-chat-list">${chats.length ? chats.map((chat) => chatRow(chat)) : firstChat()}</div>`,
      selectElement(isIos() ? '#ios-chats-place' : '#home-chats-place')!,
    )
  }
  pages.refreshFloralHome()
  pages.refreshUnreadBadges()
}

export const openRecentChats = (): void => {
  listWasOpened = true
  renderHomeChats()
  openHomePanel('ios-recent-page')
}

/** A role may have failed at its first words. */
const hasBegun = ({ id, title }: Conversation): boolean =>
  title !== BEGUN_BY_ROLE || agent().getConversationPreview(id) !== null

/** What cannot be read leaves the list as it is. */
export const refreshConversationList = async (): Promise<void> => {
  const conversations = await callLocalApi('/conversations').catch(() => null)
  if (!conversations) return
  const pinned = agent()
    .listGroupChats()
    .filter(({ id }) => id === pinnedGroupId())
  chats = [...pinned.map(groupChat), ...conversations.filter(hasBegun).map(conversationChat)]
  renderHomeChats()
}
