import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { ask } from '#src/ui/overlays/dialog'
import { showToast } from '#src/ui/overlays/toast'
import { toLocalDate } from '#src/ui/text/dates'
import { chatState, replyInFlight } from '../chat-state'
import { reloadOpenConversation } from '../conversation'
import { runReply } from '../reply-run'

type Member = 'regenerateReply' | 'editMessageAndResend' | 'continueReply'

/** Asks for a reply whose place is known only once the stored chat is shown again. */
const replyAnew = async (member: Member, request: { messageId?: string; content?: string }, toast: string) => {
  const conversationId = chatState.openConversationId
  if (replyInFlight() || !conversationId) return false
  const whole = { conversationId, messageId: '', content: '', ...request, localDate: toLocalDate() }
  return runReply(({ onConversation }) => agent()[member](whole, { onConversation }), { toast })
}

export const regenerateFromChat = (messageId: string) => replyAnew('regenerateReply', { messageId }, '重新生成失败')

export const editAndResend = (messageId: string, content: string) =>
  replyAnew('editMessageAndResend', { messageId, content }, '重新发送失败')

export const continueFromChip = () => replyAnew('continueReply', {}, '继续失败')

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
