import { agent } from '#src/ui/agent'
import { attempt } from '#src/ui/attempt'
import { ask } from '#src/ui/overlays/dialog'
import { showToast } from '#src/ui/overlays/toast'
import { reloadOpenConversation } from '../conversation'

/** Blocks the active role, after a question, or takes the block back. */
export const toggleUserBlocked = async (): Promise<void> => {
  const { activeProfileId, character } = agent().getSettings()
  const blocks = !character.userBlocked
  const title = `确定拉黑 ${character.name.trim() || 'TA'} 吗？`
  const isPublic = agent().serverMomentsEnabled() && !character.momentsMuted
  const note = isPublic ? 'TA 可能会发朋友圈找你，你的好友也看得到。' : ''
  if (blocks && !(await ask({ title, note, yes: '拉黑', no: '取消', danger: true }))) return
  await attempt(async () => {
    await agent().setUserBlocked(activeProfileId, blocks)
    reloadOpenConversation()
    showToast(blocks ? '已拉黑；TA 会自己决定要不要去朋友圈或群里找你' : '已取消拉黑')
  }, '操作失败')
}
