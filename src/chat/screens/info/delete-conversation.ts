import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { callLocalApi } from '#src/ui/local-api'
import { ask } from '#src/ui/overlays/dialog'
import { hideOverlay } from '#src/ui/overlays/overlays'
import { showToast } from '#src/ui/overlays/toast'
import { pages } from '#src/ui/pages'
import { chatState } from '../chat-state'
import { emptyBox } from '../composer/unsent'
import { CHAT_INFO } from './rows'

export const deleteOpenConversation = async (): Promise<void> => {
  const id = chatState.openConversationId
  if (!id) {
    showToast('这段对话还没有内容，不用删')
    return
  }
  const name = agent().getSettings().character.name.trim() || 'TA'
  const sure = await ask({
    title: `删除跟 ${name} 的这段对话？`,
    note: `这一段的聊天记录会被永久删除，无法恢复。${name} 本身、TA 对你的好感度和长期记忆都会保留。`,
    yes: '删除',
    no: '取消',
    danger: true,
  })
  if (!sure) return
  await attempt(async () => {
    await callLocalApi(`/conversations/${id}`, { method: 'DELETE' })
    const wasShown = id === chatState.openConversationId
    pages.conversationDeleted(id)
    if (wasShown) emptyBox()
    hideOverlay(CHAT_INFO)
    if (wasShown) pages.goHome()
    void pages.refreshConversationList()
    showToast('这段对话已经删除')
  }, '删除失败，这段对话还在')
}
