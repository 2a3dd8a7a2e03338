/*
 * Carries out what the feed's buttons ask of the agent. Deleting and blocking ask the user first
 * and end quietly on a no; their work then runs inside `attempt` with a message for failure.
 */
import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { ask } from '#src/ui/overlays/dialog'
import { showToast } from '#src/ui/overlays/toast'

const agrees = (title: string, note: string, yes: string) => ask({ title, note, yes, no: '取消', danger: true })

/** After a failure the heart is as it was, which says enough. */
export const toggleLike = (momentId: string) =>
  agent()
    .toggleMomentLike(momentId)
    .catch(() => {})

export const deleteMoment = async (momentId: string) => {
  if (!(await agrees('删除这条动态？', '评论也会一起删掉。', '删除'))) return
  await attempt(() => agent().deleteMoment(momentId), '删除动态失败')
}

export const deleteComment = async (momentId: string, commentId: string) => {
  if (!(await agrees('删除这条评论？', '引用它的“回复”标记也会一并清掉。', '删除'))) return
  await attempt(() => agent().deleteMomentComment(momentId, commentId), '删除评论失败')
}

/**
 * Only blocking asks first; taking a block back goes straight through. The refresh comes after the
 * agent has finished, so the new list reflects the change.
 */
export const setBlocked = async (userId: string, blocked: boolean) => {
  if (blocked && !(await agrees('不再看 TA 的朋友圈？', 'TA 也看不到你的。可以随时恢复。', '不看'))) return
  await attempt(async () => {
    await agent().blockMomentUser(userId, blocked)
    showToast(blocked ? '已屏蔽 TA 的朋友圈' : '已恢复 TA 的朋友圈')
    // Either way all posts of the server were dropped, everybody else's too.
    await refreshFromServer()
  }, '操作失败')
}

export const refreshFromServer = async () => {
  // Speaks up only when the answer is not ok and brings a message; otherwise it stays silent.
  const answer = await agent().refreshServerMoments()
  if (!answer.ok && answer.message) showToast(answer.message)
}
