import type { PhoneFacts } from '#src/platform/types'
import { withUserNamed } from '#src/relations/link-name-rules'
import { isRecord, listOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { normalizeData } from '#src/runtime/records/data-rules'
import { type ForeignImport, foreignImport } from '#src/runtime/records/foreign-import-rules'
import { normalizeSettings } from '#src/runtime/records/settings-rules'
import type { AgentDb, RoleProfile, Settings } from '#src/runtime/types'
import { exchangeIds } from './id-exchange-rules'
import { switchedOff } from './import-rules'
import type { AppData } from './snapshot-rules'

/** What comes out of somebody else's file. */
export interface ForeignRoles extends AppData {
  db: Partial<AgentDb>
  settings: Pick<Settings, 'profiles' | 'activeProfileId' | 'relationships' | 'userProfile'>
}

type EntryTest = (entry: unknown, keptUnder?: string) => boolean

const isEntryOf = (roles: RoleProfile[]): EntryTest => {
  const ids = new Set(roles.map(({ id }) => id))
  return (entry, keptUnder = '') => {
    const { characterId, listedBy, key } = recordOf(entry)
    return [keptUnder, characterId, listedBy, ...textOf(key).split(':')].some((id) => ids.has(textOf(id)))
  }
}

/** Links tell people by their names. */
const isLinkOf = (roles: RoleProfile[]) => {
  const names = new Set(roles.map(({ character }) => character.name.trim()))
  return ({ left, right }: Settings['relationships'][number]) => [left, right].some((name) => names.has(name.trim()))
}

const entriesOf = (list: unknown, passes: EntryTest): unknown => {
  if (Array.isArray(list)) return list.filter((entry) => passes(entry))
  return isRecord(list) ? Object.fromEntries(Object.entries(list).filter(([key, entry]) => passes(entry, key))) : list
}

const pick = (field: unknown, { nested }: ForeignImport, passes: EntryTest): unknown =>
  nested && isRecord(field)
    ? Object.fromEntries(Object.entries(field).map(([key, list]) => [key, entriesOf(list, passes)]))
    : entriesOf(field, passes)

const comingOf = (list: unknown, rule: ForeignImport, isTheirs: EntryTest): unknown => {
  if (rule.comes === 'all') return list
  return rule.comes === 'roles' ? pick(list, rule, isTheirs) : undefined
}

/** The roles get new ids: the first one of every phone has the same. */
export const rolesIn = (file: AppData, facts: PhoneFacts, newId: () => string): ForeignRoles => {
  const settings = normalizeSettings(file.settings, facts)
  const { profiles, activeProfileId, userProfile } = settings
  // On phones a page of the diary that names no role would fall to the first one. It is the maker's own.
  const data = normalizeData(file.db, settings, { ...facts, platform: 'web' }, newId)
  // This phone's server may know other stars by the same ids.
  data.starMapCards = data.starMapCards.map(({ serverId: _, unsent: __, ...card }) => card)

  const isTheirs = isEntryOf(profiles)
  const db = Object.entries(foreignImport).map(([key, rule]) => [
    key,
    comingOf(data[key as keyof AgentDb], rule, isTheirs),
  ])
  const relationships = settings.relationships.filter(isLinkOf(profiles))
  const ids = new Map(profiles.map(({ id }) => [id, `profile_${newId()}`]))
  return {
    db: exchangeIds(Object.fromEntries(db), ids),
    settings: exchangeIds({ profiles, activeProfileId, userProfile, relationships }, ids),
  }
}

/**
 * They speak through this phone's own model service. As new ones of this phone: the next file of the same maker would
 * otherwise pass for the user's own.
 */
const settingsWithRoles = (theirs: ForeignRoles['settings'], own: Settings, now: number): Settings => {
  const { name, avatar } = own.userProfile
  const isOfOldRoles = isLinkOf(own.profiles)
  return {
    ...own,
    profiles: theirs.profiles.map((role) => ({
      ...role,
      character: { ...role.character, userName: name, userAvatar: avatar },
      provider: own.provider,
      createdAt: now,
    })),
    activeProfileId: theirs.activeProfileId,
    relationships: [
      ...own.relationships.filter((link) => !isOfOldRoles(link)),
      ...withUserNamed(theirs.relationships, theirs.userProfile.name, name),
    ],
    continuousRuntime: switchedOff(own.continuousRuntime),
    serverPush: switchedOff(own.serverPush),
    offlinePush: own.offlinePush && { ...switchedOff(own.offlinePush), callStates: undefined },
  }
}

const stayingOf = (list: unknown, rule: ForeignImport, isOld: EntryTest): unknown => {
  if (rule.stays === 'all') return list
  if (rule.stays === 'others') return pick(list, rule, (...entry) => !isOld(...entry))
  if (rule.stays === 'none') return undefined
  return listOf(list).map((entry) => (isOld(entry) ? { ...recordOf(entry), characterId: '' } : entry))
}

/** Not the id alone: the calendars of two phones number their appointments alike. */
const keyOf = (entry: unknown): string => {
  const { id, createdAt } = recordOf(entry)
  return id ? `${id} ${createdAt}` : ''
}

/** What the same file brought before is not doubled, and a role's again. */
const join = (own: unknown, theirs: unknown): unknown => {
  if (Array.isArray(own)) {
    const coming = listOf(theirs)
    const known = new Set(coming.map(keyOf).filter(Boolean))
    return [...own.filter((entry) => !known.has(keyOf(entry))), ...coming]
  }
  if (!isRecord(own)) return own ?? theirs
  const entries = Object.entries(recordOf(theirs)).map(([key, entry]) => [key, join(own[key], entry)])
  return { ...own, ...Object.fromEntries(entries) }
}

const dataWithRoles = (theirs: ForeignRoles['db'], own: AgentDb, oldRoles: RoleProfile[]): object => {
  const isOld = isEntryOf(oldRoles)
  const fields = Object.entries(foreignImport).map(([key, rule]) => {
    const field = key as keyof AgentDb
    return [field, join(stayingOf(own[field], rule, isOld), theirs[field])]
  })
  return { ...own, ...Object.fromEntries(fields) }
}

/** What the user hid from a role is not for those who come after it either. */
const hiddenFrom = (newcomers: RoleProfile[], { moments, hiddenServerMoments }: AgentDb): Partial<AgentDb> => {
  const more = (ids: string[]) => (ids.length ? [...ids, ...newcomers.map(({ id }) => id)] : ids)
  return {
    moments: moments.map((moment) => ({ ...moment, hiddenFromIds: more(moment.hiddenFromIds) })),
    hiddenServerMoments: hiddenServerMoments?.map((hidden) => ({ ...hidden, roleIds: more(hidden.roleIds) })),
  }
}

/** This phone's records with those roles in place of its own. The live ones stay whole: the import may still fail. */
export const withRoles = (theirs: ForeignRoles, own: { db: AgentDb; settings: Settings }, now: number): AppData => ({
  db: { ...dataWithRoles(theirs.db, own.db, own.settings.profiles), ...hiddenFrom(theirs.settings.profiles, own.db) },
  settings: settingsWithRoles(theirs.settings, own.settings, now),
})
