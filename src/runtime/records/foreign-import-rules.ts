import type { AgentDb } from '../types'

/**
 * What becomes of a list when roles out of somebody else's file take the place of this phone's. An entry is a role's
 * when it names that role or is kept under its id.
 */
export interface ForeignImport {
  /** Of this phone's list: all, what is no role's, or nothing. `shared` is all, and no role's any more. */
  stays: 'all' | 'shared' | 'others' | 'none'
  /** Of the file's. */
  comes: 'all' | 'roles' | 'none'
  /** It is a record of lists. */
  nested?: true
}

const ofUser: ForeignImport = { stays: 'all', comes: 'none' }
const ofRoles: ForeignImport = { stays: 'others', comes: 'roles' }
const chats: ForeignImport = { stays: 'none', comes: 'all' }

export const foreignImport: Record<keyof AgentDb, ForeignImport> = {
  conversations: chats,
  messages: chats,
  unreadAges: chats,
  groupChats: chats,
  aiFriendships: chats,

  // The old text of the phone's first role, which the first one of the file would get.
  memory: { stays: 'none', comes: 'none' },
  memoriesByCharacter: ofRoles,
  memoryEntries: ofRoles,
  starMapCards: ofRoles,
  starMapToolCalls: ofRoles,
  // Those of the file are for another server, where the same ids name other stars.
  starMapDeletions: { stays: 'others', comes: 'none' },
  anniversaries: ofRoles,
  notes: ofRoles,
  calendarEvents: { stays: 'shared', comes: 'roles' },
  games: ofRoles,
  relationshipImprints: ofRoles,
  relationshipQuestions: ofRoles,
  worldSystem: { ...ofRoles, nested: true },
  iosSpaces: { ...ofRoles, nested: true },

  moments: ofUser,
  momentBlocks: ofUser,
  momentBlockNames: ofUser,
  momentBrowse: ofUser,
  hiddenServerMoments: ofUser,
  moods: ofUser,
  reminders: ofUser,
  shopProducts: { stays: 'others', comes: 'none' },
  shopImageOverrides: ofUser,
  mapPlaces: ofUser,
  babySystem: ofUser,
  iosCity: ofUser,
  socialAccount: ofUser,
}
