import { deepClone } from '../../runtime/basics/clone-rules'
import type { Runtime } from '../../runtime/runtime'
import type { Character, RoleProfile } from '../../runtime/types'
import type { AffectionOverviewItem, AffectionRecord, BlockedCharacter } from '../types'
import { affectionScore, shortReason, withChange } from './affection-rules'
import { encountersIn, haveInteracted } from './encounter-rules'

/** The detail of `morvik-affection-changed`, but for the role that holds the score. */
export interface ScoreChange {
  /** The role's score of the user, of another role, or the user's score of the role. */
  kind: 'ai' | 'character' | 'user'
  targetProfileId?: string
  score: number | null
}

/** What the roles think of the user and of one another, and what the user thinks of them. */
export interface Affection {
  setUserAffection(edit: { profileId: string; score: unknown; reason?: string }): Promise<AffectionRecord>
  getAffectionOverview(): AffectionOverviewItem[]
  getBlockedCharacters(roleId: string): BlockedCharacter[]
  /** Stores new scores of a role, and tells of each change. */
  saveScores(roleId: string, scores: Partial<Character>, changes: ScoreChange[]): Promise<void>
  /** The other roles that this one has met and has no score for. */
  unratedBy(role: RoleProfile): RoleProfile[]
}

const DELETED = '（角色已删除）'

export const createAffection = (rt: Runtime): Affection => {
  const face = (roleId: string) => {
    const role = rt.roles.findRole(roleId)
    return {
      name: role ? rt.roles.profileName(roleId) : DELETED,
      avatar: role?.character.avatar ?? '',
      deleted: !role,
    }
  }

  const unrated = (role: RoleProfile, encounters: Set<string>[]) =>
    rt.records
      .settings()
      .profiles.filter(({ id }) => !role.character.characterAffection[id] && haveInteracted(encounters, role.id, id))

  const affection: Affection = {
    async setUserAffection({ profileId, score, reason }) {
      const { userAffection } = rt.roles.requireRole(profileId).character
      const before = affectionScore(userAffection.score)
      const after = affectionScore(score, before)
      const entry = { score: after, delta: after - before, reason: shortReason(reason) }
      if (!entry.delta && !entry.reason) return deepClone(userAffection)
      const changed = withChange(userAffection, {
        id: rt.newId(),
        ...entry,
        createdAt: rt.phone.clock.now(),
        source: 'user',
      })
      await affection.saveScores(profileId, { userAffection: changed }, [{ kind: 'user', score: after }])
      return deepClone(changed)
    },

    getAffectionOverview() {
      const encounters = encountersIn(rt.records.db())
      return rt.records.settings().profiles.map((role) => {
        const { avatar, aiAffection, userAffection, characterAffection, ...character } = role.character
        return {
          profileId: role.id,
          name: rt.roles.profileName(role.id),
          avatar,
          aiAffection: deepClone(aiAffection),
          userAffection: deepClone(userAffection),
          characterAffectionStatus: {
            missingCount: unrated(role, encounters).length,
            lastAttemptAt: character.characterAffectionLastAttemptAt,
            lastError: character.characterAffectionLastError,
          },
          characterAffection: Object.entries(characterAffection).map(([targetProfileId, entry]) => ({
            targetProfileId,
            ...face(targetProfileId),
            ...deepClone(entry),
          })),
        }
      })
    },

    getBlockedCharacters: (roleId) =>
      (rt.roles.findRole(roleId)?.character.blockedIds ?? []).map((id) => ({ id, ...face(id) })),

    async saveScores(profileId, scores, changes) {
      rt.roles.patchCharacter(profileId, scores)
      await rt.records.persistSettings()
      for (const change of changes) rt.phone.events.emit('morvik-affection-changed', { profileId, ...change })
    },

    unratedBy: (role) => unrated(role, encountersIn(rt.records.db())),
  }
  return affection
}
