import { blockOccasion } from '#src/presence/unprompted/occasion-rules'
import { logFailure } from '#src/runtime/log-failure'
import type { Runtime } from '#src/runtime/runtime'

export const setUserBlocked = async (rt: Runtime, roleId: string, blocked: boolean) => {
  const { id, character } = rt.roles.requireRole(roleId)
  const hasChanged = blocked !== character.userBlocked
  const reactionScheduled = blocked && hasChanged
  const chat = rt.conversations.latestConversation(id)
  // Else it would not know what "好啦，放你出来了" means.
  if (chat && hasChanged) {
    rt.unprompted.addOccasion({ roleId: id, conversationId: chat.id }, blockOccasion(blocked))
  }
  rt.roles.patchCharacter(id, { userBlocked: blocked })
  await rt.records.persistSettings()
  await rt.records.persistDb()
  void rt.checkIn.rescheduleCheckIn()
  if (reactionScheduled) {
    rt.phone.clock.after(0, () => void logFailure('[user-blocked-reaction]', () => rt.rolePosts.runBlockReaction(id)))
  }
  return { ok: true, blocked, reactionScheduled }
}
