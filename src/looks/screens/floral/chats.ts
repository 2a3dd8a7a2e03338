import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { plainWords } from '#src/chat/text/markdown-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { chatTimeLabel, type HomeChat } from '#src/shell/home-chat-rules'
import { agent, noChatYet } from '#src/ui/agent'
import { icon } from '#src/ui/icons/icon'
import { hideOverlay } from '#src/ui/overlays/overlays'
import { showPassingOverlay } from '#src/ui/overlays/passing-overlay'
import { pages } from '#src/ui/pages'
import { isIos } from '#src/ui/web-view/platform'
import { actionButton, floralArt, floralImageHtml, unreadDot } from './parts'

const RECENTS = 'android-floral-recents'

export const closeFloralRecents = (): void => hideOverlay(RECENTS)

const chatButton = (chat: HomeChat, content: unknown) => {
  const open = () => {
    closeFloralRecents()
    void pages.openHomeChat(chat)
  }
  return html`
    <button
      class="fl-chat"
      data-conv-id=${chat.kind === 'conv' ? chat.id : nothing}
      data-group-id=${chat.kind === 'group' ? chat.id : nothing}
      @click=${open}
    >${content}</button>
  `
}

const chatText = (name: string, line: string, dot: unknown = nothing) => html`
  <span class="fl-chat-text">
    <span class="fl-name"><b class="cut">${name || '对话'}</b>${dot}</span>
    <small class="cut">${cutText(line, 120) || '继续聊聊'}</small>
  </span>
`

/** As in the ordinary list, earlier conversations with the same role go by their titles. */
const chatRow = (chat: HomeChat, at: number, all: HomeChat[]) => {
  const { kind, id, name, avatar, line } = chat
  const isEarlier = kind === 'conv' && all[at - 1]?.kind === 'conv'
  const last = kind === 'conv' ? agent().getConversationPreview(id) : null
  const preview = plainWords(last?.content ?? '') || line
  return chatButton(chat, [
    floralImageHtml(avatar, name, 'avatar'),
    chatText(isEarlier ? line : name, preview, unreadDot(`${kind}:${id}`)),
    html`<time>${chatTimeLabel(Math.max(chat.updatedAt, last?.createdAt ?? 0), Date.now())}</time>`,
  ])
}

const firstChat = () =>
  actionButton('home-first-chat', 'fl-chat fl-first', [
    floralArt('memo'),
    html`<span class="fl-chat-text"><b>写下我们的第一句。</b><small>开始一段对话，让故事从这里发生。</small></span>`,
  ])

/** Looking for the last words may take a pass over all messages, so it is done only when the list is a new one. */
export const recentChatsHtml = () => {
  const chats = pages.homeChats()
  return guard([chats], () => (chats.length ? chats.slice(0, 3).map(chatRow) : firstChat()))
}

export const openFloralRecents = (): void => {
  if (isIos()) {
    pages.openRecentChats()
    return
  }
  const rows = pages.homeChats().map((chat) => chatButton(chat, chatText(chat.name, chat.line)))
  closeFloralRecents()
  showPassingOverlay(html`
    <section class="overlay fl-paper" id=${RECENTS} role="dialog" aria-label="全部对话">
      <div class="fl-page fl-recents">
        <header class="fl-masthead">
          <button class="fl-back" aria-label="返回" data-close><span class="sign">‹${icon('back')}</span> 返回</button>
          ${floralArt('letter')}
          <h1>全部对话</h1>
        </header>
        ${
          rows.length
            ? html`<div class="fl-sheet">${rows}</div>`
            : html`<p class="fl-closing">${noChatYet()}</p><div class="fl-sheet" @click=${closeFloralRecents}>${firstChat()}</div>`
        }
      </div>
    </section>
  `)
}
