import type { PhoneFacts } from '#src/platform/types'
import { withUserNamed } from '#src/relations/link-name-rules'
import { normalizeData } from '#src/runtime/records/data-rules'
import { normalizeSettings } from '#src/runtime/records/settings-rules'
import type { AgentDb, RoleProfile, Settings } from '#src/runtime/types'
import { exchangeIds } from './id-exchange-rules'
import type { AppData } from './snapshot-rules'

/** All else in the file is its maker's own. */
const ROLES_LISTS = [
  'conversations',
  'messages',
  'memoryEntries',
  'starMapCards',
  'anniversaries',
  'notes',
  'games',
  'relationshipImprints',
  'relationshipQuestions',
] as const

/** What comes out of somebody else's file. */
export interface ForeignRoles extends AppData {
  db: Pick<AgentDb, (typeof ROLES_LISTS)[number]>
  settings: Pick<Settings, 'profiles' | 'activeProfileId' | 'relationships' | 'userProfile'>
}

const ALREADY_HERE = '这份文件里的角色都已经在这台手机上了。想换成文件里的，请先删掉这里的'

interface Own {
  db: AgentDb
  settings: Settings
}

const nameOf = ({ character }: RoleProfile): string => character.name.trim()

/**
 * The roles get new ids: the first one of every phone has the same. One whose chats are here already came with an
 * earlier file. It stays as it has lived on since, and those that come now know it.
 */
export const rolesIn = (file: AppData, own: Own, facts: PhoneFacts, newId: () => string): ForeignRoles => {
  const settings = normalizeSettings(file.settings, facts)
  // On phones a page of the diary that names no role would fall to the first one. It is the maker's own.
  const data = normalizeData(file.db, settings, { ...facts, platform: 'web' }, newId)
  // This phone's server may know other stars by the same ids.
  data.starMapCards = data.starMapCards.map(({ serverId: _, unsent: __, ...card }) => card)

  const ids = new Map(settings.profiles.map(({ id }) => [id, `profile_${newId()}`]))
  const newcomers = new Set(ids.keys())
  for (const { id, characterId } of data.conversations) {
    const known = own.db.conversations.find((chat) => chat.id === id)
    if (!known) continue
    ids.set(characterId, known.characterId)
    newcomers.delete(characterId)
  }
  const profiles = settings.profiles.filter(({ id }) => newcomers.has(id))
  if (!profiles.length) throw new Error(ALREADY_HERE)
  const activeProfileId = newcomers.has(settings.activeProfileId) ? settings.activeProfileId : profiles[0]!.id

  const chats = new Set(data.conversations.map(({ id }) => id))
  const isTheirs = (entry: { characterId?: string; conversationId?: string }) =>
    newcomers.has(entry.characterId ?? '') && (!entry.conversationId || chats.has(entry.conversationId))
  const lists = ROLES_LISTS.map((key) => [key, (data[key] as object[]).filter(isTheirs)])
  // Links tell people by their names: those of a role that was here before are that role's.
  const cameEarlier = new Set(ids.values())
  const borne = own.settings.profiles.filter(({ id }) => !cameEarlier.has(id)).map(nameOf)
  const names = profiles.map(nameOf)
  const relationships = settings.relationships.filter(
    ({ left, right }) =>
      (names.includes(left) || names.includes(right)) && !borne.includes(left) && !borne.includes(right),
  )
  return {
    db: exchangeIds(Object.fromEntries(lists), ids),
    settings: exchangeIds({ profiles, activeProfileId, userProfile: settings.userProfile, relationships }, ids),
  }
}

/** Beside this phone's own roles, of which nothing changes. They speak through its own model service. */
export const withRoles = (theirs: ForeignRoles, own: Own, now: number): AppData => {
  const { userProfile, provider, profiles, relationships } = own.settings
  const { name, avatar } = userProfile
  const newcomers = theirs.settings.profiles.map((role) => ({
    ...role,
    character: { ...role.character, userName: name, userAvatar: avatar, socialHistorySinceAt: now },
    provider,
    createdAt: now,
  }))
  const links = withUserNamed(theirs.settings.relationships, theirs.settings.userProfile.name, name)
  // The newest entries stay the last ones.
  const lists = ROLES_LISTS.map((key) => [key, [...theirs.db[key], ...own.db[key]]])
  return {
    db: { ...own.db, ...Object.fromEntries(lists) },
    settings: {
      ...own.settings,
      profiles: [...profiles, ...newcomers],
      activeProfileId: theirs.settings.activeProfileId,
      relationships: [...relationships, ...links],
    },
  }
}
