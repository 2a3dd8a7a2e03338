import type { Runtime } from '../runtime/runtime'

export const createRelationsMembers = (rt: Runtime) => ({
  listMemoryEntries: rt.memories.listMemoryEntries,
  addMemoryEntry: rt.memories.addMemoryEntry,
  updateMemoryEntry: rt.memories.updateMemoryEntry,
  deleteMemoryEntry: rt.memories.deleteMemoryEntry,
  organizeMemoryImport: rt.organizeMemoryImport,
})
