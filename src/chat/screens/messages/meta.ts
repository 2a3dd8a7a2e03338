import { html, nothing } from 'lit-html'
import type { TokenUsage } from '#src/agent/types'
import { icon } from '#src/ui/icons/icon'
import type { IconName } from '#src/ui/icons/names'
import { formatClock } from '#src/ui/text/dates'
import type { ChatLook } from '../../history/chat-look-rules'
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

const DOT = html`<span class="msg-meta-dot">·</span>`
const RECEIPTS = { read: '已读', delivered: '送达' }

const receipt = ({ readStatus }: MessageView) =>
  readStatus ? html`<span class="msg-receipt ${readStatus}" title=${RECEIPTS[readStatus]}>✓✓</span>` : nothing

const unexecutedTag = ({ message }: MessageView) =>
  message.unexecuted
    ? html`<span class="msg-unexecuted" title="这条回复声称完成了操作，但实际没有执行任何工具">未执行</span>`
    : nothing

/** Pages through the versions of a reply. */
const versionSwitcherHtml = (version?: ReplyVersion) => {
  if (!version) return nothing
  const { anchorKey, index, count } = version
  const button = (act: string, label: string, sign: unknown, disabled = false) =>
    html`<button class="msg-act msg-ver-btn" data-act=${act} data-anchor-key=${anchorKey} aria-label=${label} ?disabled=${disabled}>${sign}</button>`
  return html`<span class="msg-ver"
    >${button('ver-prev', '上一版本', '‹', index <= 0)}<span class="msg-ver-count">${index + 1}/${count}</span
    >${button('ver-next', '下一版本', '›', index >= count - 1)}${button('ver-delete', '删除当前分支', icon('bin'))}</span
  >`
}

/** What can be done with a stored message. `shown` is the text of its bubble. */
export const actionButtonsHtml = ({ message, pinned }: MessageView, shown: string) => {
  const button = (act: string, name: IconName, label: string, text?: string, kind = '') =>
    html`<button class="msg-act ${kind}" data-act=${act} data-msg-id=${message.id!} data-msg-content=${text ?? nothing} aria-label=${label}>${icon(name)}</button>`
  const pin = button('pin', 'pin', pinned ? '取消钉' : '钉这条消息', undefined, pinned ? 'pinned' : '')
  if (message.transfer) return pin
  return [
    button('copy', 'copy', '复制消息', shown),
    pin,
    message.role === 'user' ? button('edit', 'pen', '编辑', shown) : button('regenerate', 'redo', '重新生成'),
    button('delete', 'bin', '删除消息'),
  ]
}

/**
 * Time, receipt and the place for the actions, as the theme wants them. The buttons come with
 * the first touch or the focus: they cost more than all the rest of a row, and few rows are ever touched.
 */
export const messageMetaHtml = (view: MessageView, look: ChatLook) => {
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
  if (!message.id) return html`<div class="msg-meta"><time>${time}</time>${status}</div>`
  const pager = message.transfer ? nothing : versionSwitcherHtml(view.version)
  return mine
    ? html`<div class="msg-meta"><span class="msg-actions">${pager}</span><span class="msg-meta-dot of-actions">·</span><time>${time}</time>${status}</div>`
    : html`<div class="msg-meta"><time>${time}</time>${message.unexecuted ? [DOT, status] : nothing}<span class="msg-meta-dot of-actions">·</span><span class="msg-actions">${pager}</span></div>`
}
