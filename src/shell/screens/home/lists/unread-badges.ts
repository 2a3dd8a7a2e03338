import type { UnreadSummary } from '#src/chat/message-count-rules'
import type { RoleProfile } from '#src/runtime/types'
import { agent } from '#src/ui/agent'
import { writeAttribute, writeClass, writeText } from '#src/ui/elements'

/** Nothing, a dot for one, else the number. */
const setBadge = (badge: Element | null, count = 0): void => {
  if (!badge) return
  writeAttribute(badge, 'hidden', count > 0 ? null : '')
  writeClass(badge, 'has-count', count > 1)
  badge.textContent = count > 99 ? '99+' : count > 1 ? String(count) : ''
}

export const showUnread = (
  { conversations, groups, momentsUnread }: UnreadSummary,
  roles: Record<string, number>,
): void => {
  const { profiles, activeProfileId } = agent().getSettings()
  const sumOf = (chosen: RoleProfile[]) => chosen.reduce((sum, { id }) => sum + (roles[id] ?? 0), 0)
  const counts: Record<string, Record<string, number>> = {
    conv: conversations,
    group: groups,
    role: roles,
    moments: { '': momentsUnread },
    // The chats of the active role stand in the home's own list. A role that was put to sleep calls nobody there.
    roster: { '': sumOf(profiles.filter(({ id, character }) => id !== activeProfileId && !character.dormant)) },
    dormant: { '': sumOf(profiles.filter(({ character }) => character.dormant)) },
  }
  for (const badge of document.querySelectorAll<HTMLElement>('[data-unread-badge]')) {
    const [kind = '', id = ''] = badge.dataset.unreadBadge!.split(/:(.*)/)
    setBadge(badge, counts[kind]?.[id])
  }
  writeText('home-moments-copy', momentsUnread ? `${momentsUnread} 条新动态` : 'TA 和朋友们的最近动态')
}
