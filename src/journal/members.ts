import type { Runtime } from '#src/runtime/runtime'

export const createJournalMembers = (rt: Runtime) => ({
  readJournalArt: rt.journalArt.readJournalArt,
  updateJournalArt: rt.journalArt.updateJournalArt,
  shareJournalArt: async (owner: string) => (await import('./art/share-art')).shareJournalArt(rt, owner),
})
