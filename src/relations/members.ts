import type { Runtime } from '../runtime/runtime'
import type { Character } from '../runtime/types'

export const createRelationsMembers = (rt: Runtime) => ({
  listMemoryEntries: rt.memories.listMemoryEntries,
  addMemoryEntry: rt.memories.addMemoryEntry,
  updateMemoryEntry: rt.memories.updateMemoryEntry,
  deleteMemoryEntry: rt.memories.deleteMemoryEntry,
  organizeMemoryImport: rt.organizeMemoryImport,

  /** What the user and that role call each other. */
  async saveRemarks(roleId: string, remarks: Pick<Character, 'userRemark' | 'assistantRemark'>): Promise<void> {
    rt.roles.patchCharacter(roleId, remarks)
    await rt.records.persistSettings()
  },
  getAffectionOverview: rt.affection.getAffectionOverview,
  setUserAffection: rt.affection.setUserAffection,
  getBlockedCharacters: rt.affection.getBlockedCharacters,
  runDueAffectionRatings: rt.ratings.runDueAffectionRatings,
  forceInitialAffectionRatings: rt.ratings.forceInitialAffectionRatings,
  getEmotionState: rt.emotions.getEmotionState,
  deleteEmotionHistoryEntry: rt.emotions.deleteEmotionHistoryEntry,
  getServerEmotionState: rt.emotionSync.getServerEmotionState,
  refreshServerEmotionState: rt.emotionSync.refreshServerEmotionState,
  getEmbodiedSnapshot: rt.bodies.getEmbodiedSnapshot,
  getDesireState: rt.desires.getDesireState,
})
