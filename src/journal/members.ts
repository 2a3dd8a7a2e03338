import type { Runtime } from '../runtime/runtime'

export const createJournalMembers = (rt: Runtime) => ({
  readJournalArt: rt.journalArt.readJournalArt,
  updateJournalArt: rt.journalArt.updateJournalArt,
})
