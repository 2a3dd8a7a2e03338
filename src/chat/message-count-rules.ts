import type { AgentDb } from '../runtime/types'

/** When the user last looked at a chat, by its id, and at the moments. Kept on the device. */
export interface ReadMarks {
  conversations?: Record<string, number>
  groups?: Record<string, number>
  momentsAt?: number
  /** Until then the user has seen everything. */
  allAt?: number
}

/** How much the roles wrote since then; only what is above zero. */
export interface UnreadSummary {
  conversations: Record<string, number>
  groups: Record<string, number>
  momentsUnread: number
}

export const unreadSummary = (db: AgentDb, roleId: string, marks: ReadMarks): UnreadSummary => {
  const seenAt = (mark = 0) => Math.max(mark, marks.allAt ?? 0)
  const since = new Map<string, number>()
  for (const { id, characterId } of db.conversations) {
    if (characterId === roleId) since.set(id, seenAt(marks.conversations?.[id]))
  }
  for (const { id } of db.groupChats) since.set(id, seenAt(marks.groups?.[id]))

  const counts = new Map<string, number>()
  for (const { role, conversationId, createdAt } of db.messages) {
    const mark = role === 'user' ? undefined : since.get(conversationId)
    if (mark !== undefined && createdAt > mark) counts.set(conversationId, (counts.get(conversationId) ?? 0) + 1)
  }
  const ofChats = (chats: { id: string }[]) =>
    Object.fromEntries(chats.flatMap(({ id }) => (counts.has(id) ? [[id, counts.get(id)!]] : [])))
  return {
    conversations: ofChats(db.conversations),
    groups: ofChats(db.groupChats),
    momentsUnread: db.moments
      .filter(({ authorId }) => authorId === 'user')
      .flatMap(({ comments }) => comments)
      .filter(({ authorId, createdAt }) => authorId !== 'user' && createdAt > seenAt(marks.momentsAt)).length,
  }
}

export interface UsageTotals {
  rounds: number
  tin: number
  tout: number
  cacheRead: number
  cacheWrite: number
  uncached: number
  total: number
}

/** The tokens of every reply since the moment given, in any chat. */
export const usageSince = ({ messages }: Pick<AgentDb, 'messages'>, since: number): UsageTotals => {
  const sums = { rounds: 0, tin: 0, tout: 0, cacheRead: 0, cacheWrite: 0 }
  for (const { role, usage, createdAt } of messages) {
    if (role !== 'assistant' || !usage || createdAt < since) continue
    sums.rounds += 1
    for (const kind of ['tin', 'tout', 'cacheRead', 'cacheWrite'] as const) sums[kind] += usage[kind]
  }
  return { ...sums, uncached: Math.max(0, sums.tin - sums.cacheRead), total: sums.tin + sums.tout }
}
