import type { RoleProfile } from '#src/runtime/types'

/** The runtime, typed. It is there from the start; records may be read once `ready` has resolved. */
export const agent = () => window.MorvikAgent

export const findRole = (roleId: string | undefined): RoleProfile | undefined =>
  agent()
    .getSettings()
    .profiles.find(({ id }) => id === roleId)
