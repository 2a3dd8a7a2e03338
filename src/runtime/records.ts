import type { AgentDb, Settings } from './types'

export interface LoadedRecords {
  /** A settings text with roles in it was read. Otherwise the roster says nothing of which roles exist. */
  rosterWasStored: boolean
}

/**
 * The two live records. Fetch them anew after every await: the settings become a new object
 * at each normalisation.
 */
export interface Records {
  settings(): Settings
  db(): AgentDb
  /** Puts normalised settings in place and forgets the snapshot. */
  replaceSettings(next: Settings): void
  /** The read-only copy that screens share until the next change. */
  getSettings(): Settings
  dropSettingsSnapshot(): void
  /** Saves the settings; settles when the write that covers this call is done. */
  persistSettings(): Promise<void>
  persistDb(): Promise<void>
  /** Writes what is pending at once; never rejects. */
  flush(): Promise<void>
  /** Reads both records; until then, and for good after a failure, nothing is written. */
  load(): Promise<LoadedRecords>
  /** No further write until the page is loaded anew: an import has replaced the stored texts. */
  suspend(): void
}
