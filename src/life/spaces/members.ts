/*
 * Hands the room and nursery calls of `rt.spaces` on as members, and adds none of them when the
 * phone's platform is the web.
 */
import type { Runtime } from '#src/runtime/runtime'

const createPhoneMembers = ({ spaces }: Runtime) => ({
  getLifeRoom: spaces.getLifeRoom,
  saveLifeRoom: spaces.saveLifeRoom,
  getNursery: spaces.getNursery,
  saveNursery: spaces.saveNursery,
  advanceNurseryStage: spaces.advanceNurseryStage,
  saveBabyKeepsake: spaces.saveBabyKeepsake,
})

/** The rooms exist in the phone apps only. */
export const createSpacesMembers = (rt: Runtime) => ({
  ...(rt.phone.platform === 'web' ? undefined : createPhoneMembers(rt)),
})
