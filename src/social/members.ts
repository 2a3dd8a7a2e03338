import type { Runtime } from '../runtime/runtime'
import { createSocialClient, type SocialClientOptions } from './friends/social-client'
import { createGroupMemoryMembers } from './group-memory/group-memory'
import { createMomentsMembers } from './moments/moments-members'

/** The companion server's social side exists on Android only. */
const createAndroidMembers = (rt: Runtime) => ({
  ...createGroupMemoryMembers(rt),
  createSocialClient: (options: SocialClientOptions) => createSocialClient(rt, options),
})

export const createSocialMembers = (rt: Runtime) => ({
  ...createMomentsMembers(rt),
  ...(rt.phone.platform === 'android' ? createAndroidMembers(rt) : undefined),
})
