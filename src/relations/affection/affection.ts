import { deepClone } from '#src/runtime/basics/clone-rules'
import { isDormant } from '#src/runtime/role/role-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { Character, RoleProfile } from '#src/runtime/types'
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

/** Who changes scores, and what the continuous runtime hears of it. */
const WRITERS = {
  daily: { summary: 'Vemo 每日关系评分已更新', salience: 0.35 },
  initial: { summary: 'Vemo 首次角色关系评分已更新', salience: 0.35 },
  ai: { summary: 'Vemo 关系评分变化', salience: 0.55 },
  character: { summary: 'Vemo 角色关系评分变化', salience: 0.55 },
  user: { summary: '用户关系评分已更新', salience: 0.25 },
}

/** What the roles think of the user and of one another, and what the user thinks of them. */
export interface Affection {
  setUserAffection(edit: { profileId: string; score: unknown; reason?: string }): Promise<AffectionRecord>
  getAffectionOverview(): AffectionOverviewItem[]
  getBlockedCharacters(roleId: string): BlockedCharacter[]
  /** Stores new scores of a role, and tells of each change. */
  saveScores(
    roleId: string,
    writer: keyof typeof WRITERS,
    scores: Partial<Character>,
    changes: ScoreChange[],
  ): Promise<void>
  /** The other roles that this one has met and has no score for. One that sleeps is rated when it wakes. */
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
      .profiles.filter((other) => !isDormant(other) && !role.character.characterAffection[other.id])
      .filter(({ id }) => haveInteracted(encounters, role.id, id))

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
      await affection.saveScores(profileId, 'user', { userAffection: changed }, [{ kind: 'user', score: after }])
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

    async saveScores(profileId, writer, scores, changes) {
      rt.roles.patchCharacter(profileId, scores)
      await rt.records.persistSettings()
      if (changes.length === 0) return
      const occasion = scores.userAffection?.history.slice(-1)[0]?.id ?? rt.phone.clock.now()
      rt.emotions.postStateSnapshot(profileId, {
        type: 'vemo.emotion_scores.changed',
        ...WRITERS[writer],
        deduplicationKey: `vemo-score:${writer}:${profileId}:${occasion}`,
      })
      for (const change of changes) rt.phone.events.emit('morvik-affection-changed', { profileId, ...change })
    },

    unratedBy: (role) => unrated(role, encountersIn(rt.records.db())),
  }
  return affection
}
