import { followMessage } from '#src/agent/turn/chat-title-rules'
import { anchorOf, passOnVersions } from '#src/agent/turn/version-rules'
import type { ChatMessage, Conversation } from '#src/agent/types'
import { OUT_OF_THE_BLUE } from '#src/presence/unprompted/occasion-rules'
import type { Runtime } from '#src/runtime/runtime'
import { getConversationPreview } from './conversation-preview'
import { eventText } from './history/history-view-rules'
import { type ReadMarks, unreadByRole, unreadSummary, usageSince } from './message-count-rules'
import { createPinnedNotes } from './pinned-notes'
import { createMessageSearch } from './search/message-search'

/** The line above words that a role wrote first. It says nothing once there are none below it. */
const headingOf = (conversation: Conversation, messages: readonly ChatMessage[], index: number) => {
  const above = anchorOf(conversation, messages.slice(0, index)).asides.at(-1)
  const isHeading = above?.event && eventText(above.eventLabel) === OUT_OF_THE_BLUE
  return isHeading && messages[index]!.role === 'assistant' && messages[index + 1]?.role !== 'assistant'
    ? above
    : undefined
}

export const createChatMembers = (rt: Runtime) => ({
  ...createPinnedNotes(rt),
  ...createMessageSearch(rt),

  /** Versions and pinned notes keep their copies. */
  async deleteConversationMessage(conversationId: string, messageId: string): Promise<{ ok: true }> {
    const conversation = rt.conversations.findConversation(conversationId)
    if (conversation?.characterId !== rt.roles.activeRoleId()) throw new Error('这段对话不存在')
    if (!messageId) throw new Error('缺少消息')
    await rt.wallet.deleteReturningTransfers(conversationId, () => {
      const { all, index } = rt.conversations.findMessageIndex(conversationId, messageId)
      if (index < 0) throw new Error('这条消息已经不存在了')
      const heading = headingOf(conversation, all, index)
      const gone = [messageId, heading?.id]
      rt.messages.remove((one) => one.conversationId === conversationId && gone.includes(one.id))
      passOnVersions(conversation, messageId, all.slice(0, heading ? index - 1 : index))
      followMessage(rt.records.db(), conversation, all[index]!.content)
      conversation.updatedAt = rt.phone.clock.now()
    })
    return { ok: true }
  },

  getConversationPreview: (conversationId: string) => getConversationPreview(rt, conversationId),
  getUnreadSummary: (marks: ReadMarks) =>
    unreadSummary(rt.records.db(), rt.messages.inChat, rt.roles.activeRoleId(), marks),
  getUnreadByRole: (marks: ReadMarks) => unreadByRole(rt.records.db(), rt.messages.inChat, marks),
  getTodayUsageStats: () => usageSince(rt.records.db(), new Date(rt.phone.clock.now()).setHours(0, 0, 0, 0)),
})
