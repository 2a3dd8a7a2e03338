import { html, nothing, render, svg } from 'lit-html'
import { agent } from '#src/ui/agent'
import { isEnter } from '#src/ui/controls/keys'
import { selectElement } from '#src/ui/elements'
import { addMarkup } from '#src/ui/late-screen'
import { hideOverlay, showOverlay } from '#src/ui/overlays/overlays'
import { pages } from '#src/ui/pages'
import { drawingHtml } from '#src/ui/pictures/drawing'
import { formatDateTime } from '#src/ui/text/dates'
import { type MessageSearchHit, searchSnippet } from '../../search/search-rules'
import { plainWords } from '../../text/markdown-rules'
import { speakerFace } from '../messages/message-row'
import markup from './search.html?raw'
import './search.css'

const OVERLAY = 'ov-chat-search'
const TYPING_MS = 200

const openSearchHit = ({ conversationId, id }: MessageSearchHit, words: string) => {
  hideOverlay(OVERLAY)
  void pages.openConversation(conversationId, { messageId: id, words })
}

const magnifier = drawingHtml(
  128,
  svg`<circle cx="206" cy="58" r="26" fill="var(--t-lamp)" opacity=".6" />`,
  svg`
    <path d="M1 118h348M96 118V22h96M96 22l-8 8v88" />
    <path d="M112 42h52M112 56h44M112 70h48M112 84h58M112 98h36" />
    <circle cx="206" cy="58" r="26" />
    <path d="m225 77 29 30a5 5 0 0 1-7 7l-29-30" />
  `,
)

const nothingFound = html`
  <div class="chat-search-empty empty-state" role="status">
    ${magnifier}
    <p class="voice">没找到相关记录</p>
  </div>
`

const hitHtml = (query: string) => (hit: MessageSearchHit) => {
  const { before, match, after } = searchSnippet(plainWords(hit.content), query)
  return html`
    <button
      class="chat-search-item row"
      data-search-conv=${hit.conversationId}
      data-search-msg=${hit.id}
      @click=${() => openSearchHit(hit, match)}
    >
      ${speakerFace(hit.role)}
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

export const createSearchPage = () => {
  addMarkup(markup)
  const field = selectElement<HTMLInputElement>('#chat-search-input')!
  const list = selectElement('#chat-search-list')!
  let typing: ReturnType<typeof setTimeout> | undefined

  const runChatSearch = () => {
    const query = field.value.trim()
    const hits = agent().searchMessages(query)
    const none = query ? nothingFound : nothing
    render(hits.length ? hits.map(hitHtml(query)) : none, list)
  }

  field.addEventListener('input', () => {
    clearTimeout(typing)
    typing = setTimeout(runChatSearch, TYPING_MS)
  })
  field.addEventListener('keydown', (event) => {
    if (isEnter(event)) field.blur()
  })

  return () => {
    field.value = ''
    runChatSearch()
    showOverlay(OVERLAY)
    setTimeout(() => field.focus(), 80)
  }
}
