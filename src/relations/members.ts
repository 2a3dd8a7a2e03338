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
})
