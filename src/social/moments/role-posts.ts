import type { Runtime } from '#src/runtime/runtime'
import { runBlockReaction } from './blocked/block-reaction'
import { createRolePostMembers } from './role-moments'

/** What roles post of their own accord. */
export const createRolePosts = (rt: Runtime) => ({
  ...createRolePostMembers(rt),
  runBlockReaction: (roleId: string) => runBlockReaction(rt, roleId),
})

export type RolePosts = ReturnType<typeof createRolePosts>
