import { html, nothing, type TemplateResult } from 'lit-html'
import type { ChatMessage } from '#src/agent/types'
import { roleName } from '#src/runtime/role/role-rules'
import { findRole } from '#src/ui/agent'
import { drawOnce, selectElement } from '#src/ui/elements'
import { homeAvatarHtml, userFaceHtml } from '#src/ui/pictures/avatar'
import { renderMarkdownLite } from '#src/ui/text/markdown-lite'

/** What a row shows. The user's line is drawn before it is stored. */
type Line = Pick<ChatMessage, 'role' | 'content' | 'senderId' | 'senderName'>

const PAGE_LINES = 40

const rowHtml = (line: Line, before: Line | undefined) => {
  const own = line.role === 'user'
  const sender = findRole(line.senderId)
  const name = sender ? roleName(sender) : line.senderName || '成员'
  const again = before?.role === line.role && before.senderId === line.senderId
  return html`<div class="gc-row ${own ? 'gc-own' : ''} ${again ? 'gc-cont' : ''}">
    ${own ? userFaceHtml() : homeAvatarHtml(sender?.character.avatar ?? '', name)}
    <div class="gc-body">
      ${own ? nothing : html`<span class="gc-name cut">${name}</span>`}
      <div class="bubble gc-bubble">${renderMarkdownLite(line.content)}</div>
    </div>
  </div>`
}

/** The rows of the open group: the newest at first, earlier ones when they are asked for. */
export const createThread = () => {
  const scroller = selectElement('#gc-messages')!
  const rows = selectElement('#gc-rows')!
  const earlierButton = selectElement('#gc-earlier')!
  /** As the group stood when it was shown; drawn from `from` on. */
  let stored: readonly ChatMessage[] = []
  let from = 0
  let last: Line | undefined

  const drawEarlier = () => {
    const lines = stored.slice(Math.max(0, from - PAGE_LINES), from)
    from -= lines.length
    rows.prepend(...drawOnce(lines.map((line, at) => rowHtml(line, lines[at - 1]))).children)
    earlierButton.hidden = from === 0
    earlierButton.textContent = `加载更早的消息（还有 ${from} 条）`
  }
  earlierButton.addEventListener('click', drawEarlier)

  const scrollToEnd = () => {
    scroller.scrollTop = scroller.scrollHeight
  }

  const append = (row: TemplateResult, line?: Line) => {
    rows.append(...drawOnce(row).children)
    last = line
    scrollToEnd()
  }

  return {
    show(messages: readonly ChatMessage[]) {
      stored = messages
      from = messages.length
      last = messages[from - 1]
      rows.textContent = ''
      drawEarlier()
      scrollToEnd()
    },

    /** A line is told once it is saved; the page may have been opened in between, and show it already. */
    addLine(line: Line) {
      if (!stored.includes(line as ChatMessage)) append(rowHtml(line, last), line)
    },

    addEvent: (text: string) => append(html`<p class="gc-event">${text}</p>`),
  }
}
