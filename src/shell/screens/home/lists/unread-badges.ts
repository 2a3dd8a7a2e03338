import type { UnreadSummary } from '#src/chat/message-count-rules'
import { writeAttribute, writeClass, writeText } from '#src/ui/elements'

/** Nothing, a dot for one, else the number. */
const setBadge = (badge: Element | null, count = 0): void => {
  if (!badge) return
  writeAttribute(badge, 'hidden', count > 0 ? null : '')
  writeClass(badge, 'has-count', count > 1)
  badge.textContent = count > 99 ? '99+' : count > 1 ? String(count) : ''
}

export const showUnread = ({ conversations, groups, momentsUnread }: UnreadSummary): void => {
  const counts = { conv: conversations, group: groups }
  for (const badge of document.querySelectorAll<HTMLElement>('[data-unread-badge]')) {
    const [kind, id = ''] = badge.dataset.unreadBadge!.split(/:(.*)/)
    setBadge(badge, kind === 'moments' ? momentsUnread : counts[kind as keyof typeof counts]?.[id])
  }
  writeText('home-moments-copy', momentsUnread ? `${momentsUnread} 条新动态` : 'TA 和朋友们的最近动态')
}
