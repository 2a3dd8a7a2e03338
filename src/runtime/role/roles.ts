import { withoutBabyAges } from '#src/life/nursery/family-memory-rules'
import { phoneFacts } from '#src/platform/phone'
import { isPossessAsleep } from '#src/presence/sleep-rules'
import { heardOfUs, memoryText, tellsOfPersons } from '#src/relations/memory/memory-rules'
import { describedPersons, findMinorSign, notedOfUser } from '#src/relations/minors/minor-rules'
import type { MinorSign } from '#src/relations/types'
import { deepClone } from '../basics/clone-rules'
import { removeRoleData } from '../records/data-rules'
import { normalizeSettings } from '../records/settings-rules'
import type { Runtime } from '../runtime'
import { tellAll } from '../tell-all'
import type { Character, ProviderConfig, RoleProfile, Settings } from '../types'
import { DEFAULT_PROFILE_ID, isDormant, normalizeProfile, roleName } from './role-rules'
import { rosterGrew } from './roster-grew'
import { personaOf, promptUserName, userDisplayName, userNameFor } from './user-name-rules'

/** The roster. Operations take the role's id; nothing here knows a "current" role beside the active one. */
export interface Roles {
  activeRoleId(): string
  activeRole(): RoleProfile | undefined
  findRole(roleId: string): RoleProfile | undefined
  /** The role of that id, the active one without an id; fails with "角色不存在". */
  requireRole(roleId?: string): RoleProfile
  /** The role that a tool acts for; it may have been deleted since. */
  requireActingRole(roleId: string): RoleProfile
  getProfiles(): RoleProfile[]
  /** The new role becomes the active one. */
  createProfile(patch?: { character?: Partial<Character>; provider?: Partial<ProviderConfig> }): Promise<Settings>
  switchProfile(roleId: string): Promise<Settings>
  /** The role goes with its chats and all that belongs to it alone. */
  deleteProfile(roleId: string): Promise<Settings>
  /** Lays the patch over the role's character, and over its mirror when the role is active. Saves nothing. */
  patchCharacter(roleId: string, patch: Partial<Character>): void
  isRoleDormant(roleId: string): boolean
  /** The role or the user is described as a minor. Then nothing sexual may happen, anywhere. */
  isWithMinor(roleId: string): boolean
  /** The words that decide so; nothing between adults. A draft of the role's form stands in for what is stored. */
  minorSign(roleId: string, draft?: Partial<Character>): MinorSign | undefined
  /** What the role has noted of the user that makes him a minor; empty when nothing does. */
  notedOfUser(roleId: string): string
  /** The user sleeps or naps now. */
  isPossessAsleep(): boolean
  /** On Android, why the role may not lock apps or speak up now; empty when it may, and on other platforms. */
  autonomyBlockedReason(roleId: string): string
  /** The role's trimmed name, "未命名" when empty or unknown. */
  profileName(roleId: string): string
  userDisplayName(): string
  /** The user's name as that role knows it. */
  userNameFor(role: RoleProfile | undefined): string
  /** The role for a prompt: the names stand where its persona keeps places for them. */
  withUserName(role: RoleProfile): RoleProfile
}

export const createRoles = (rt: Runtime): Roles => {
  const profiles = () => rt.records.settings().profiles
  const findRole = (roleId: string) => profiles().find(({ id }) => id === roleId)
  const activeRole = () => findRole(rt.records.settings().activeProfileId) ?? profiles()[0]
  const activeRoleId = () => activeRole()?.id ?? DEFAULT_PROFILE_ID

  const isAsleep = () => isPossessAsleep(rt.records.settings(), rt.phone.clock.now())

  /** Long personas take a while to judge, and a turn asks a dozen times. */
  const judged = new Map<string, { said: string; sign: MinorSign | undefined; noted: string }>()

  const judge = (roleId: string, draft?: Partial<Character>) => {
    const role = findRole(roleId)
    if (!role) return undefined
    const { memoriesByCharacter, memoryEntries, babySystem } = rt.records.db()
    const lines = memoryEntries.filter(tellsOfPersons).map(heardOfUs)
    const memory = withoutBabyAges(memoryText({ memoriesByCharacter, memoryEntries: lines }, roleId), babySystem.babies)
    const persons = describedPersons({ ...role.character, ...draft }, rt.records.settings(), memory)
    const said = JSON.stringify(persons)
    // A draft has a place of its own: it is judged in turn with the stored card.
    const key = draft ? '' : roleId
    if (judged.get(key)?.said !== said) {
      const sign = findMinorSign(persons)
      judged.set(key, { said, sign, noted: sign ? notedOfUser(persons) : '' })
    }
    return judged.get(key)
  }
  const minorSign: Roles['minorSign'] = (roleId, draft) => judge(roleId, draft)?.sign

  const requireRole = (roleId = activeRoleId()) => {
    const role = findRole(roleId)
    if (!role) throw new Error('角色不存在')
    return role
  }

  const requireActingRole = (roleId: string) => {
    const role = findRole(roleId)
    if (!role) throw new Error('当前角色不存在')
    return role
  }

  const changeRoster = (roster: Partial<Pick<Settings, 'profiles' | 'activeProfileId'>>) =>
    rt.records.replaceSettings(normalizeSettings({ ...rt.records.settings(), ...roster }, phoneFacts(rt.phone)))

  const copyOfSettings = () => deepClone(rt.records.settings())

  /** Saved or not, the changed roster holds from here on: the screens must not go on showing the old one. */
  const announceAfter = async (save: Promise<unknown>, { activeChanged = true } = {}) => {
    try {
      await save
    } finally {
      if (activeChanged) void rt.nativeSync.syncAppLockRole()
      rt.phone.events.emit('morvik-profile-changed', rt.records.getSettings())
    }
  }

  /** The roster is saved even when the data is not: a later save of the data would leave the two at odds. */
  const persistBoth = async () => {
    try {
      await rt.records.persistDb()
    } finally {
      await rt.records.persistSettings()
    }
  }

  return {
    activeRoleId,
    activeRole,
    findRole,
    requireRole,
    requireActingRole,
    getProfiles: () => deepClone(profiles()),

    async createProfile({ character, provider } = {}) {
      const facts = phoneFacts(rt.phone)
      const id = `profile_${rt.newId()}`
      const { userName } = rt.records.settings().character
      const stored = {
        id,
        character: { userName, socialHistorySinceAt: facts.now, ...deepClone(character) },
        provider,
        createdAt: facts.now,
      }
      const role = normalizeProfile(stored, profiles().length, facts)
      changeRoster({ profiles: [...profiles(), role], activeProfileId: id })
      rt.records.db().memoriesByCharacter[id] = ''
      await announceAfter(persistBoth())
      rosterGrew(rt)
      return copyOfSettings()
    },

    async switchProfile(roleId) {
      if (!findRole(roleId)) throw new Error('角色不存在')
      if (roleId === activeRoleId()) return copyOfSettings()
      changeRoster({ activeProfileId: roleId })
      await announceAfter(rt.records.persistSettings())
      return copyOfSettings()
    },

    async deleteProfile(roleId) {
      // Not `requireRole`: a missing id must never mean the active role here.
      if (!findRole(roleId)) throw new Error('角色不存在')
      const remaining = profiles().filter(({ id }) => id !== roleId)
      if (remaining.length === 0) throw new Error('至少要保留一个角色')
      const wasActive = roleId === activeRoleId()
      tellAll(rt.joins.beforeRoleDeleted, roleId)
      removeRoleData(rt.records.db(), roleId)
      rt.messages.remove(({ characterId }) => characterId === roleId)
      changeRoster({ profiles: remaining })
      tellAll(rt.joins.roleDeleted, roleId)
      await announceAfter(persistBoth(), { activeChanged: wasActive })
      return copyOfSettings()
    },

    patchCharacter(roleId, patch) {
      const role = findRole(roleId)
      if (!role) return
      Object.assign(role.character, patch)
      role.updatedAt = rt.phone.clock.now()
      const settings = rt.records.settings()
      if (roleId === settings.activeProfileId) Object.assign(settings.character, patch)
    },

    isRoleDormant: (roleId) => isDormant(findRole(roleId)),
    isWithMinor: (roleId) => !findRole(roleId) || minorSign(roleId) !== undefined,
    minorSign,
    notedOfUser: (roleId) => judge(roleId)?.noted ?? '',
    isPossessAsleep: isAsleep,
    autonomyBlockedReason(roleId) {
      if (rt.phone.platform !== 'android') return ''
      if (isDormant(findRole(roleId))) return '这个角色正在休眠，不会锁应用、吃醋或自动进群。'
      return isAsleep() ? '现在是睡觉/休眠时段，不会发消息或锁应用。' : ''
    },
    profileName: (roleId) => roleName(findRole(roleId)),
    userDisplayName: () => userDisplayName(rt.records.settings()),
    userNameFor: (role) => userNameFor(rt.records.settings(), role),
    withUserName({ character, ...role }) {
      const prompt = personaOf(character, promptUserName(character, rt.records.settings()))
      return { ...role, character: { ...character, prompt } }
    },
  }
}
