import type { Runtime } from '#src/runtime/runtime'

export const createNurseryMembers = ({ nursery }: Runtime) => ({
  getBabyOverview: nursery.getBabyOverview,
  listBabies: nursery.listBabies,
  createBabyProfile: nursery.createBabyProfile,
  careForBaby: nursery.careForBaby,
})
