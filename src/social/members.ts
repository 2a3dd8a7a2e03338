import type { Runtime } from '#src/runtime/runtime'
import { createSocialClient, type SocialClientOptions } from './friends/social-client'
import { createMomentsMembers } from './moments/moments-members'
import { createGroupMemoryMembers } from './server-groups/memory/group-memory'

/** The companion server's social side exists on Android only. */
const createAndroidMembers = (rt: Runtime) => ({
  ...createGroupMemoryMembers(rt),
  createSocialClient: (options: SocialClientOptions) => createSocialClient(rt, options),
  /** Then it may go on speaking there after it is deleted here. */
  isRoleOnServer: async (roleId: string) => (await rt.sentPersonas.serversWith(roleId)).length > 0,
})

export const createSocialMembers = (rt: Runtime) => ({
  ...createMomentsMembers(rt),
  createGroupChat: rt.groupChats.createGroupChat,
  updateGroupChat: rt.groupChats.updateGroupChat,
  deleteGroupChat: rt.groupChats.deleteGroupChat,
  listGroupChats: rt.groupChats.listGroupChats,
  getGroupMessages: rt.groupChats.getGroupMessages,
  groupChatSend: rt.groupTurns.groupChatSend,
  ...(rt.phone.platform === 'android' ? createAndroidMembers(rt) : undefined),
})
