import { agent, findRole } from '#src/ui/agent'
import { type Pages, pages } from '#src/ui/pages'
import { mayReachUser } from '../../unprompted/proactive-rules'

let proactiveReplyBusy = false

export const runProactiveReply: Pages['runProactiveReply'] = async (instruction, eventLabel = '', characterId = '') => {
  const role = findRole(characterId || agent().getSettings().activeProfileId)
  if (proactiveReplyBusy || !mayReachUser(role)) return null
  proactiveReplyBusy = true
  try {
    const result = await agent().proactiveReply({ instruction, eventLabel, characterId })
    await pages.showArrivals([result.conversationId])
    return result
  } catch (error) {
    console.warn('[possess] 主动消息失败', error)
    // The line that tells of it may stay without an answer.
    pages.reloadOpenConversation()
    return null
  } finally {
    proactiveReplyBusy = false
  }
}
