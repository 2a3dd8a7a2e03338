import type { Runtime } from './runtime'

/** What screens reach of the core. */
export const createCoreMembers = (rt: Runtime) => ({
  getProfiles: rt.roles.getProfiles,
  createProfile: rt.roles.createProfile,
  switchProfile: rt.roles.switchProfile,
  deleteProfile: rt.roles.deleteProfile,
})
