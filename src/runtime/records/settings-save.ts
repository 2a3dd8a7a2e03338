import { phoneFacts } from '#src/platform/phone'
import type { PhoneFacts } from '#src/platform/types'
import { followNames } from '#src/relations/link-name-rules'
import { deepClone } from '../basics/clone-rules'
import { rosterGrew } from '../role/roster-grew'
import { toldUserName } from '../role/user-name-rules'
import type { Runtime } from '../runtime'
import type { RoleProfile, Settings, SettingsPatch, UserProfile } from '../types'
import { normalizeSettings } from './settings-rules'

export type SaveSettings = (patch: SettingsPatch) => Promise<Settings>

const NO_NAME = '你'

const patchRole = (role: RoleProfile, { character, provider }: SettingsPatch, now: number): RoleProfile => {
  if (!character && !provider) return role
  const service = { ...role.provider, ...provider }
  const isNew = service.baseUrl !== role.provider.baseUrl || service.apiKey !== role.provider.apiKey
  const newAvatar = character?.avatar !== undefined && character.avatar !== role.character.avatar
  return {
    ...role,
    // A picture that the role chose for itself ends with the next one the user gives it.
    character: { ...role.character, ...(newAvatar && { selfAvatar: null }), ...character },
    provider: service,
    connectedAt: isNew ? now : role.connectedAt,
    updatedAt: now,
  }
}

/** Only the order and the contents of the roles may change: with its id a role would lose its chats. */
const checkRoster = (current: RoleProfile[], next: RoleProfile[]): void => {
  const idsOf = (roles: RoleProfile[]) => JSON.stringify(roles.map((role) => String(role?.id ?? '')).sort())
  if (idsOf(current) !== idsOf(next)) {
    throw new Error('角色名册数据不完整，已阻止本次覆盖；请重新打开页面后再试')
  }
}

/** The user's name and picture may also come with a role. */
const patchUser = (user: UserProfile, { userProfile, character = {} }: SettingsPatch): UserProfile | undefined => {
  if (userProfile) return { ...user, ...userProfile }
  const { userName, userAvatar } = character
  if (userName === undefined && userAvatar === undefined) return undefined
  return {
    ...user,
    ...(userName !== undefined && { name: userName || NO_NAME }),
    ...(userAvatar !== undefined && { avatar: userAvatar }),
  }
}

/** Every copy of the user changes at once: an old one would bring a removed picture back. */
const showUser = ({ character, profiles, ...settings }: Settings, userProfile: UserProfile): Settings => {
  const userCopy = { userName: userProfile.name || NO_NAME, userAvatar: userProfile.avatar }
  return {
    ...settings,
    userProfile,
    character: { ...character, ...userCopy },
    profiles: profiles.map((role) => ({ ...role, character: { ...role.character, ...userCopy } })),
  }
}

const namesIn = ({ userProfile, profiles }: Settings): Map<string, string> =>
  new Map([
    ['user', userProfile.name.trim()],
    ...profiles.map(({ id, character }) => [id, character.name.trim()] as const),
  ])

const MOST_FORMER_NAMES = 3

/** Without those that he or a role bears now. */
const formerNames = ({ userProfile, formerUserNames = [] }: Settings, now: Map<string, string>): string[] => {
  const names = new Set([toldUserName(userProfile.name), ...formerUserNames])
  return [...names].filter((name) => name && ![...now.values()].includes(name)).slice(0, MOST_FORMER_NAMES)
}

const patchSettings = (current: Settings, patch: SettingsPatch, facts: PhoneFacts): Settings => {
  const { character: _character, provider: _provider, profiles, activeProfileId: _active, ...fields } = patch
  const isActive = ({ id }: RoleProfile) => id === current.activeProfileId
  if (!current.profiles.some(isActive)) throw new Error('当前角色配置不存在')
  if (profiles) checkRoster(current.profiles, profiles)

  const next = {
    ...current,
    ...fields,
    userProfile: current.userProfile,
    profiles: profiles ?? current.profiles.map((role) => (isActive(role) ? patchRole(role, patch, facts.now) : role)),
  }
  const user = patchUser(current.userProfile, patch)
  const settings = normalizeSettings(user ? showUser(next, user) : next, facts)
  const names = namesIn(settings)
  return {
    ...settings,
    formerUserNames: formerNames(current, names),
    relationships: followNames(settings.relationships, namesIn(current), names),
  }
}

export const createSaveSettings =
  (rt: Runtime): SaveSettings =>
  async (patch) => {
    const { records } = rt
    records.replaceSettings(patchSettings(records.settings(), deepClone(patch), phoneFacts(rt.phone)))
    await records.persistSettings()
    if (patch.continuousRuntime) await rt.nativeSync.syncRuntimeNativeConfig()
    if (patch.provider) rosterGrew(rt)
    return deepClone(records.settings())
  }
