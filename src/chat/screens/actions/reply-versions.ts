import type { ChatStreamCallbacks, ChatTurnResult } from '#src/agent/types'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { ask } from '#src/ui/overlays/dialog'
import { showToast } from '#src/ui/overlays/toast'
import { toLocalDate } from '#src/ui/text/dates'
import { countLater } from '../../history/history-view-rules'
import { chatState, replyInFlight } from '../chat-state'
import { reloadOpenConversation } from '../conversation'
import { shownHistory } from '../messages/message-list'
import { runReply } from '../reply-run'

const mustWait = (): boolean => {
  const waits = replyInFlight()
  if (waits) showToast('TA 还在回话，等这句说完再试')
  return waits
}

const replyAgain = async (
  ask: (
    request: { conversationId: string; localDate: string },
    callbacks: ChatStreamCallbacks,
  ) => Promise<ChatTurnResult>,
) => {
  const conversationId = chatState.openConversationId
  if (mustWait() || !conversationId) return false
  return runReply((callbacks) => ask({ conversationId, localDate: toLocalDate() }, callbacks))
}

/** How much was said after a message; `behind` counts from the one that follows it. */
const laterThan = (id: string, behind = 0): number => {
  const { messages } = shownHistory().history
  return countLater(messages, messages.findIndex((message) => message.id === id) + behind)
}

/** Another answer to an old message leaves all that came after it behind. */
const mayLeaveLater = async (id: string): Promise<boolean | undefined> => {
  const later = replyInFlight() ? 0 : laterThan(id)
  return (
    !later ||
    ask({
      title: '从这里重新开始？',
      note: `后面的 ${later} 条消息会留在原来的版本里，翻回“上一版本”才看得到。`,
      yes: '重新开始',
      no: '取消',
    })
  )
}

/** These replies have their place only once the stored chat is shown again. */
const unseen = ({ onConversation, signal }: ChatStreamCallbacks): ChatStreamCallbacks => ({ onConversation, signal })

export const regenerateFromChat = async (messageId: string) =>
  (await mayLeaveLater(messageId)) &&
  replyAgain((request, callbacks) => agent().regenerateReply({ ...request, messageId }, unseen(callbacks)))

export const editAndResend = async (messageId: string, content: string) =>
  (await mayLeaveLater(messageId)) &&
  replyAgain((request, callbacks) =>
    agent().editMessageAndResend({ ...request, messageId, content }, unseen(callbacks)),
  )

/** Also asks again for a reply that has failed. */
export const continueFromChip = () =>
  replyAgain(async (request, callbacks) => {
    await agent().listenAgain(request.conversationId, callbacks.signal)
    return agent().continueReply(request, callbacks)
  })

const changeVersions = async (
  anchorKey: string,
  change: (request: { conversationId: string; anchorKey: string }) => Promise<unknown>,
  told: { done?: string; failure: string },
): Promise<void> => {
  const conversationId = chatState.openConversationId
  if (mustWait() || !conversationId) return
  await attempt(async () => {
    await change({ conversationId, anchorKey })
    reloadOpenConversation()
    if (told.done) showToast(told.done)
  }, told.failure)
}

export const switchReplyVersion = (anchorKey: string, direction: 'prev' | 'next') =>
  changeVersions(anchorKey, (request) => agent().switchBranch({ ...request, direction }), { failure: '切换版本失败' })

export const deleteReplyVersion = async (anchorKey: string): Promise<void> => {
  if (mustWait()) return
  const later = laterThan(anchorKey, 1)
  const sure = await ask({
    title: '永久删除当前这个分支？',
    note: `${later ? `后面的 ${later} 条消息也在这个分支里，会一起删除，无法恢复。` : ''}删除后不会再进入后续对话上下文。`,
    yes: '删除',
    no: '取消',
    danger: true,
  })
  const told = { done: '当前分支已删除', failure: '删除分支失败' }
  if (sure) await changeVersions(anchorKey, agent().deleteBranch, told)
}
