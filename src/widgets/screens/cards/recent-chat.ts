import { html, nothing } from 'lit-html'
import { unreadBackLabel } from '#src/chat/history/chat-look-rules'
import { chatTimeLabel } from '#src/shell/home-chat-rules'
import { groupAvatarHtml, homeAvatarHtml } from '#src/ui/pictures/avatar'
import type { RecentChatEntry, WidgetBind, WidgetData, WidgetSize } from '../../types'
import { emptyCard, isShort, meta, textLine, trail, widgetHeader, widgetLabelRow } from './blocks'

const NOTHING = { sub: '开始第一段对话', link: '开始聊天', wideLink: '开始第一段对话' }

export const recentChatCard = (size: WidgetSize, { entries, none }: WidgetData['recent-chat'], bind: WidgetBind) => {
  const shown = entries.find(({ id }) => id === bind.conversationId) ?? entries[0]
  if (!shown) return emptyCard('recent-chat', size, { ...NOTHING, title: none })

  /** As in the home's list, a lamp burns beside the one who was here last. */
  const last = entries.find(({ kind }) => kind === 'conv')
  const faceOf = (entry: RecentChatEntry) =>
    entry.kind === 'group'
      ? groupAvatarHtml(entry.avatar || undefined)
      : homeAvatarHtml(entry.avatar, entry.name, entry === last)
  const nameOf = ({ name, unread }: RecentChatEntry, right: unknown = nothing) => html`
    <div class="ew-line">
      <p class="ew-title ew-1">${name}</p>
      ${unread ? html`<span class="ew-badge" role="img" aria-label="${unread} 条未读">${unreadBackLabel(unread)}</span>` : nothing}${right}
    </div>
  `
  const rowOf = (entry: RecentChatEntry, trailing: unknown = nothing) => html`
    <div class="ew-srow" data-act="open" data-kind=${entry.kind} data-id=${entry.id}>
      ${faceOf(entry)}
      <div class="ew-col">${nameOf(entry)}${textLine(entry.message)}</div>
      ${trailing}
    </div>
  `
  const opens = (content: unknown, look: string) =>
    html`<div class=${look} data-act="open" data-kind=${shown.kind} data-id=${shown.id}>${content}</div>`
  const lines = (most: number) => html`<p class="ew-text ew-n" style="--lines: ${most}">${shown.message}</p>`
  const time = meta(chatTimeLabel(shown.at, Date.now()))

  if (size === 'xs') return opens([faceOf(shown), nameOf(shown)], 'ew-xs-body')
  if (isShort(size)) return rowOf(shown, size === 'bar' ? trail(time) : nothing)
  if (size === 's') {
    return [html`<div class="ew-line">${faceOf(shown)}${time}</div>`, opens([nameOf(shown), lines(2)], 'ew-foot')]
  }
  if (size === 'tall' && entries.length === 1) {
    return [widgetHeader('recent-chat', time), opens([faceOf(shown), nameOf(shown), lines(4)], 'ew-solo')]
  }
  if (size === 'tall') {
    const others = entries.filter((entry) => entry !== shown)
    const rows = [shown, ...others].slice(0, 3).map((entry) => rowOf(entry))
    return [widgetHeader('recent-chat'), html`<div class="ew-chats">${rows}</div>`]
  }
  const all = html`<button class="ew-link reach" data-act="all">全部 ›</button>`
  const column = [widgetLabelRow('recent-chat', all), nameOf(shown, time), textLine(shown.message)]
  return opens([faceOf(shown), html`<div class="ew-col">${column}</div>`], 'ew-mrow')
}
