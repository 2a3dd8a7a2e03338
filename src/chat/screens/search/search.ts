import { html, nothing, render } from 'lit-html'
import { agent } from '../../../ui/agent'
import { selectElement } from '../../../ui/elements'
import { hideOverlay, showOverlay } from '../../../ui/overlays'
import { pages } from '../../../ui/pages'
import { formatDateTime } from '../../../ui/text/dates'
import { type MessageSearchHit, searchSnippet } from '../../search/search-rules'

const OVERLAY = 'ov-chat-search'
const TYPING_MS = 200

const openSearchHit = ({ conversationId, id }: MessageSearchHit) => {
  hideOverlay(OVERLAY)
  void pages.openConversation(conversationId, { messageId: id })
}

const hitHtml = (query: string) => (hit: MessageSearchHit) => {
  const { before, match, after } = searchSnippet(hit.content, query)
  return html`
    <button
      class="chat-search-item row"
      data-search-conv=${hit.conversationId}
      data-search-msg=${hit.id}
      @click=${() => openSearchHit(hit)}
    >
      <span class="text">
        <span class="chat-search-where small"
          ><span class="cut">${hit.conversationTitle || '未命名对话'}</span
          ><time class="figures">${formatDateTime(hit.createdAt)}</time></span
        >
        <span>${before}<mark>${match}</mark>${after}</span>
      </span>
    </button>
  `
}

export const createMessageSearch = () => {
  const field = selectElement<HTMLInputElement>('#chat-search-input')!
  const list = selectElement('#chat-search-list')!
  let typing: ReturnType<typeof setTimeout> | undefined
  let newest = 0

  const runChatSearch = async () => {
    const mine = ++newest
    const query = field.value.trim()
    const hits = await agent().searchMessages(query)
    if (mine !== newest) return
    const none = query ? html`<p class="chat-search-empty voice">没找到相关记录</p>` : nothing
    render(hits.length ? hits.map(hitHtml(query)) : none, list)
  }

  field.addEventListener('input', () => {
    clearTimeout(typing)
    typing = setTimeout(runChatSearch, TYPING_MS)
  })
  field.addEventListener('keydown', (event) => {
    if (event.key === 'Enter' && !event.isComposing) field.blur()
  })

  return () => {
    field.value = ''
    void runChatSearch()
    showOverlay(OVERLAY)
    setTimeout(() => field.focus(), 80)
  }
}
