import type { AffectionateActionName } from '#src/agent/types'
import { deepClone } from '#src/runtime/basics/clone-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { Character } from '#src/runtime/types'

export const createRelationsMembers = (rt: Runtime) => ({
  listMemoryEntries: rt.memories.listMemoryEntries,
  memoryEntriesLeftOut: rt.memories.memoryEntriesLeftOut,
  addMemoryEntry: rt.memories.addMemoryEntry,
  updateMemoryEntry: rt.memories.updateMemoryEntry,
  deleteMemoryEntry: rt.memories.deleteMemoryEntry,
  organizeMemoryImport: rt.memoryImport.organizeMemoryImport,

  starMapList: () => deepClone(rt.starMapStore.list(rt.roles.activeRoleId())),
  starMapCreate: rt.starMap.starMapCreate,
  starMapUpdate: rt.starMap.starMapUpdate,
  starMapDelete: rt.starMap.starMapDelete,
  starMapPull: rt.starMap.starMapPull,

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
  /** The gesture of the user towards the active role; null for one that this role does not get. */
  affectionateAction: (action: AffectionateActionName) =>
    rt.bodies.affectionateAction(rt.roles.activeRoleId(), action, 'user'),
  isWithMinor: rt.roles.isWithMinor,
  minorSign: rt.roles.minorSign,
  getDesireState: rt.desires.getDesireState,

  gomokuMove: rt.gomoku.gomokuMove,
  saveGomokuGame: rt.gomoku.saveGomokuGame,
  relationshipGameReply: rt.imprints.relationshipGameReply,
  relationshipQuestionSuggestions: rt.imprints.relationshipQuestionSuggestions,
})
