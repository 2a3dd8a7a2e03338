import type { Runtime } from '../runtime/runtime'
import { createGroupMemoryMembers } from './group-memory/group-memory'
import { shrinkServerAvatar } from './server/server-character'

/** The companion server's social side exists on Android only. */
const createAndroidMembers = (rt: Runtime) => ({
  ...createGroupMemoryMembers(rt),
  shrinkServerAvatar: (image: string) => shrinkServerAvatar(rt, image),
})

export const createSocialMembers = (rt: Runtime) => ({
  ...(rt.phone.platform === 'android' ? createAndroidMembers(rt) : undefined),
})
