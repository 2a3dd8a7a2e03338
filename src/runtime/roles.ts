import type { Character, ProviderConfig, RoleProfile, Settings } from './types'

/** The roster. Operations take the role's id; nothing here knows a "current" role beside the active one. */
export interface Roles {
  activeRoleId(): string
  activeRole(): RoleProfile | undefined
  findRole(roleId: string): RoleProfile | undefined
  /** The role of that id, the active one without an id; fails with "角色不存在". */
  requireRole(roleId?: string): RoleProfile
  getProfiles(): RoleProfile[]
  createProfile(patch?: { character?: Partial<Character>; provider?: Partial<ProviderConfig> }): Promise<Settings>
  switchProfile(roleId: string): Promise<Settings>
  deleteProfile(roleId: string): Promise<Settings>
  /** Lays the patch over the role's character, and over its mirror when the role is active. Saves nothing. */
  patchCharacter(roleId: string, patch: Partial<Character>): void
  isRoleDormant(roleId: string): boolean
  canRoleAct(role: RoleProfile | undefined): boolean
  usableProfiles(): RoleProfile[]
  /** The role's trimmed name, "未命名" when empty or unknown. */
  profileName(roleId: string): string
  userDisplayName(): string
  /** The user's name as that role knows it. */
  userNameFor(role: RoleProfile | undefined): string
}
