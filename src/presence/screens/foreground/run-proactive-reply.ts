import { agent } from '#src/ui/agent'
import { type Pages, pages } from '#src/ui/pages'

let proactiveReplyBusy = false

export const runProactiveReply: Pages['runProactiveReply'] = async (instruction, eventLabel = '', characterId = '') => {
  if (proactiveReplyBusy) return null
  proactiveReplyBusy = true
  try {
    const result = await agent().proactiveReply({ instruction, eventLabel, characterId })
    await pages.showArrivals([result.conversationId])
    return result
  } catch (error) {
    console.warn('[possess] 主动消息失败', error)
    // The line that told of it may be gone again, or stay without an answer.
    pages.reloadOpenConversation()
    return null
  } finally {
    proactiveReplyBusy = false
  }
}
