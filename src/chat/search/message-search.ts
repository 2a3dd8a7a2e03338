import type { Runtime } from '#src/runtime/runtime'
import { shownWords } from '../history/history-view-rules'
import type { MessageSearchHit } from './search-rules'

const MOST_HITS = 200

/** Finds words in everything that was said with the active role. Somebody may have written very much. */
export const createMessageSearch = (rt: Runtime) => ({
  /** The newest first. */
  searchMessages(query: string, limit = 60): MessageSearchHit[] {
    const words = query.trim().toLowerCase()
    if (!words) return []
    const most = Math.min(MOST_HITS, Math.max(1, Math.round(limit) || 60))
    const { conversations, messages } = rt.records.db()
    const roleId = rt.roles.activeRoleId()
    const titles = new Map(
      conversations.filter(({ characterId }) => characterId === roleId).map(({ id, title }) => [id, title]),
    )
    const hits: MessageSearchHit[] = []
    // Chinese words have no case, and making every text small is most of the work.
    const hasCase = words !== words.toUpperCase()
    for (let index = messages.length - 1; index >= 0; index -= 1) {
      const message = messages[index]!
      const conversationTitle = titles.get(message.conversationId)
      if (conversationTitle === undefined) continue
      const { id, conversationId, role, createdAt } = message
      const oldest = hits[most - 1]
      if (oldest && createdAt <= oldest.createdAt) continue
      const content = shownWords(message, rt.phone.platform)
      if (!content || !(hasCase ? content.toLowerCase() : content).includes(words)) continue
      const newer = hits.findIndex((hit) => hit.createdAt < createdAt)
      const at = newer < 0 ? hits.length : newer
      hits.splice(at, 0, { id, conversationId, conversationTitle, role, content, createdAt })
      hits.length = Math.min(hits.length, most)
    }
    return hits
  },
})
