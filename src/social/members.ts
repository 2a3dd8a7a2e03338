import type { Runtime } from '#src/runtime/runtime'
import type { SocialClientOptions } from './friends/social-client'
import type { GroupTurns } from './groups/group-turns'
import { createMomentsMembers } from './moments/moments-members'

/** The companion server's social side exists on Android only. */
const createAndroidMembers = (rt: Runtime) => ({
  groupMemoryStoreKind: rt.groupMemoryStore.kind,
  ...rt.groupMemory,
  createSocialClient: async (options: SocialClientOptions) =>
    (await import('./friends/social-client')).createSocialClient(rt, options),
  /** Then it may go on speaking there after it is deleted here. */
  isRoleOnServer: async (roleId: string) => (await rt.sentPersonas.serversWith(roleId)).length > 0,
})

/** The members may answer for a minute, also after the user has left their group. */
const createGroupTalk = (rt: Runtime) => {
  let rounds = 0
  return {
    async groupChatSend(...sent: Parameters<GroupTurns['groupChatSend']>) {
      rounds += 1
      try {
        return await rt.groupTurns.groupChatSend(...sent)
      } finally {
        rounds -= 1
      }
    },
    groupsAreAnswering: () => rounds > 0,
  }
}

export const createSocialMembers = (rt: Runtime) => ({
  ...createMomentsMembers(rt),
  createGroupChat: rt.groupChats.createGroupChat,
  updateGroupChat: rt.groupChats.updateGroupChat,
  deleteGroupChat: rt.groupChats.deleteGroupChat,
  listGroupChats: rt.groupChats.listGroupChats,
  getGroupMessages: rt.groupChats.getGroupMessages,
  ...createGroupTalk(rt),
  ...(rt.phone.platform === 'android' ? createAndroidMembers(rt) : undefined),
})
