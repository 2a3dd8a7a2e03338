import type { ChatStreamCallbacks, ChatTurnResult } from '#src/agent/types'
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { ask } from '#src/ui/overlays/dialog'
import { showToast } from '#src/ui/overlays/toast'
import { toLocalDate } from '#src/ui/text/dates'
import { chatState, replyInFlight } from '../chat-state'
import { reloadOpenConversation } from '../conversation'
import { runReply } from '../reply-run'

const replyAgain = async (
  ask: (
    request: { conversationId: string; localDate: string },
    callbacks: ChatStreamCallbacks,
  ) => Promise<ChatTurnResult>,
) => {
  const conversationId = chatState.openConversationId
  if (replyInFlight() || !conversationId) return false
  return runReply((callbacks) => ask({ conversationId, localDate: toLocalDate() }, callbacks))
}

/** These replies have their place only once the stored chat is shown again. */
const unseen = ({ onConversation, signal }: ChatStreamCallbacks): ChatStreamCallbacks => ({ onConversation, signal })

export const regenerateFromChat = (messageId: string) =>
  replyAgain((request, callbacks) => agent().regenerateReply({ ...request, messageId }, unseen(callbacks)))

export const editAndResend = (messageId: string, content: string) =>
  replyAgain((request, callbacks) =>
    agent().editMessageAndResend({ ...request, messageId, content }, unseen(callbacks)),
  )

/** Also asks again for a reply that has failed. */
export const continueFromChip = () => replyAgain(agent().continueReply)

const changeVersions = async (
  anchorKey: string,
  change: (request: { conversationId: string; anchorKey: string }) => Promise<unknown>,
  told: { done?: string; failure: string },
): Promise<void> => {
  const conversationId = chatState.openConversationId
  if (replyInFlight() || !conversationId) return
  await attempt(async () => {
    await change({ conversationId, anchorKey })
    reloadOpenConversation()
    if (told.done) showToast(told.done)
  }, told.failure)
}

export const switchReplyVersion = (anchorKey: string, direction: 'prev' | 'next') =>
  changeVersions(anchorKey, (request) => agent().switchBranch({ ...request, direction }), { failure: '切换版本失败' })

export const deleteReplyVersion = async (anchorKey: string): Promise<void> => {
  if (replyInFlight()) return
  const sure = await ask({
    title: '永久删除当前这个分支？',
    note: '删除后不会再进入后续对话上下文。',
    yes: '删除',
    no: '取消',
    danger: true,
  })
  const told = { done: '当前分支已删除', failure: '删除分支失败' }
  if (sure) await changeVersions(anchorKey, agent().deleteBranch, told)
}
