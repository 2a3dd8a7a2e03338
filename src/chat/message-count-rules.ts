import type { AgentDb, ChatLog } from '#src/runtime/types'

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

/** How many of the times, which are in order, lie after the moment. */
const countAfter = (times: readonly number[], moment: number): number => {
  let [from, to] = [0, times.length]
  while (from < to) {
    const middle = (from + to) >> 1
    if (times[middle]! > moment) to = middle
    else from = middle + 1
  }
  return times.length - from
}

type InChat = (conversationId: string) => ChatLog

const seenAt = ({ allAt = 0 }: ReadMarks, mark = 0) => Math.max(mark, allAt)

export const unreadSummary = (db: AgentDb, inChat: InChat, roleId: string, marks: ReadMarks): UnreadSummary => {
  const unread = (chats: { id: string }[], seen: Record<string, number> = {}): Record<string, number> => {
    const counts: Record<string, number> = {}
    for (const { id } of chats) {
      const count = countAfter(inChat(id).heard, seenAt(marks, seen[id]))
      if (count) counts[id] = count
    }
    return counts
  }
  return {
    conversations: unread(
      db.conversations.filter(({ characterId }) => characterId === roleId),
      marks.conversations,
    ),
    groups: unread(db.groupChats, marks.groups),
    momentsUnread: db.moments
      .filter(({ authorId }) => authorId === 'user')
      .flatMap(({ comments }) => comments)
      .filter(({ authorId, createdAt }) => authorId !== 'user' && createdAt > seenAt(marks, marks.momentsAt)).length,
  }
}

/** How much each role wrote since then, in all of its chats with the user. */
export const unreadByRole = (db: AgentDb, inChat: InChat, marks: ReadMarks): Record<string, number> => {
  const counts: Record<string, number> = {}
  for (const { id, characterId } of db.conversations) {
    const count = countAfter(inChat(id).heard, seenAt(marks, marks.conversations?.[id]))
    counts[characterId] = (counts[characterId] ?? 0) + count
  }
  return counts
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
