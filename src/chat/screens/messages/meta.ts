import { html, nothing } from 'lit-html'
import type { TokenUsage } from '../../../agent/types'
import { icon } from '../../../ui/icons/icon'
import type { IconName } from '../../../ui/icons/names'
import { formatClock } from '../../../ui/text/dates'
import type { ChatLook } from '../../chat-look-rules'
import type { MessageView, ReplyVersion } from '../../types'

/** "↑1200 · ⚡命中1000 · 本轮未命中约200 · ↓80 tok". */
export const usageLine = (usage?: TokenUsage | null): string => {
  if (!usage) return ''
  const about = usage.estimated ? '≈' : ''
  const { tin = 0, tout = 0, cacheRead = 0, cacheWrite = 0 } = usage
  return [
    `↑${about}${tin}`,
    cacheRead ? `⚡命中${cacheRead}` : cacheWrite ? `建缓存${cacheWrite}` : '',
    `本轮未命中约${Math.max(0, tin - cacheRead)}`,
    `↓${about}${tout} tok`,
  ]
    .filter(Boolean)
    .join(' · ')
}

const RECEIPTS = { read: '已读', delivered: '送达' }

const receipt = ({ readStatus }: MessageView) =>
  readStatus ? html`<span class="msg-receipt ${readStatus}" title=${RECEIPTS[readStatus]}>✓✓</span>` : nothing

const unexecutedTag = ({ message }: MessageView) =>
  message.unexecuted
    ? html`<span class="msg-unexecuted" title="这条回复声称完成了操作，但实际没有执行任何工具">未执行</span>`
    : nothing

/** Pages through the versions of a reply. */
export const versionSwitcherHtml = (version?: ReplyVersion) => {
  if (!version || version.count < 2) return nothing
  const { anchorKey, index, count } = version
  const button = (act: string, label: string, sign: unknown, disabled = false) =>
    html`<button class="msg-act msg-ver-btn" data-act=${act} data-anchor-key=${anchorKey} aria-label=${label} ?disabled=${disabled}>${sign}</button>`
  return html`<span class="msg-ver"
    >${button('ver-prev', '上一版本', '‹', index <= 0)}<span class="msg-ver-count">${index + 1}/${count}</span
    >${button('ver-next', '下一版本', '›', index >= count - 1)}${button('ver-delete', '删除当前分支', icon('bin'))}</span
  >`
}

const actions = (view: MessageView, shown: string) => {
  const { message, pinned } = view
  if (!message.id) return []
  const button = (act: string, name: IconName, label: string, text?: string, kind = '') =>
    html`<button class="msg-act ${kind}" data-act=${act} data-msg-id=${message.id!} data-msg-content=${text ?? nothing} aria-label=${label}>${icon(name)}</button>`
  const pin = button('pin', 'pin', pinned ? '取消钉' : '钉这条消息', undefined, pinned ? 'pinned' : '')
  if (message.transfer) return [pin]
  return [
    ...(view.version && view.version.count > 1 ? [versionSwitcherHtml(view.version)] : []),
    button('copy', 'copy', '复制消息', shown),
    pin,
    message.role === 'user' ? button('edit', 'pen', '编辑', shown) : button('regenerate', 'redo', '重新生成'),
    button('delete', 'bin', '删除消息'),
  ]
}

/** Time, receipt and what can be done with a message, as the theme wants them. `shown` is the text of its bubble. */
export const messageMetaHtml = (view: MessageView, shown: string, look: ChatLook) => {
  const { message } = view
  const time = formatClock(message.createdAt)
  const mine = message.role === 'user'
  const status = mine ? receipt(view) : unexecutedTag(view)
  if (look.isFloralChat) {
    return html`<div class="fl-chat-meta"><time>${time}</time>${status}${versionSwitcherHtml(view.version)}</div>`
  }
  if (look.isWeChatTheme) return nothing
  if (look.isChatBlue || look.isSilver) {
    return time ? html`<span class=${look.isSilver ? 'sg-time' : 'chatblue-time'}>${time}</span>` : nothing
  }
  if (look.isImsgBlack) {
    if (!time && !(mine && view.readStatus)) return nothing
    return html`<div class="imeta"><span class="imeta-t">${time}</span>${mine ? receipt(view) : nothing}</div>`
  }
  const buttons = actions(view, shown)
  const group = buttons.length ? [html`<span class="msg-actions">${buttons}</span>`] : []
  const clock = time ? [html`<time>${time}</time>`] : []
  const dot = (kind = '') => html`<span class="msg-meta-dot ${kind}">·</span>`
  const parts = mine
    ? [...(group.length ? [group, dot('of-actions')] : []), ...clock, status]
    : [
        ...clock,
        ...(clock.length && message.unexecuted ? [dot()] : []),
        status,
        ...(group.length ? [dot('of-actions'), group] : []),
      ]
  return parts.some((part) => part !== nothing) ? html`<div class="msg-meta">${parts}</div>` : nothing
}
