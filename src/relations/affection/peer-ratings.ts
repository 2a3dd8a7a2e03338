import { toldUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { Character, RoleProfile } from '#src/runtime/types'
import type { CharacterAffectionEntry } from '../types'
import { withChange } from './affection-rules'
import { sharedInteractionLines } from './encounter-rules'
import {
  CURRENT_RATING_VERSION,
  INITIAL_RATING_ATTEMPT_GAP,
  type PeerRating,
  parsePeerRatings,
  peerRatingPrompt,
  peerRatingText,
  ratingFailure,
} from './rating-rules'

const note = async (rt: Runtime, roleId: string, attempt: Partial<Character>): Promise<void> => {
  rt.roles.patchCharacter(roleId, { characterAffectionLastAttemptAt: rt.phone.clock.now(), ...attempt })
  await rt.records.persistSettings()
}

const askRole = async (rt: Runtime, roleId: string, targets: RoleProfile[]): Promise<PeerRating[]> => {
  const role = rt.roles.requireRole(roleId)
  const userName = toldUserName(role.character.userName) || '用户'
  const nameOf = (id: string) => (id === 'user' ? userName : rt.roles.profileName(id))
  const text = peerRatingText(
    targets.map((target) => ({
      role: target,
      lines: sharedInteractionLines(rt.records.db(), role, target, nameOf),
    })),
  )
  const session = `affection-character-initial-${roleId}`
  const answer = await rt.models.askAsCharacter(role, peerRatingPrompt(rt.roles.withUserName(role)), text, session, {
    participantIds: targets.map(({ id }) => id),
  })
  return parsePeerRatings(answer.text, targets)
}

/** A score that came to be while the model thought stays. */
const apply = async (rt: Runtime, roleId: string, ratings: PeerRating[], targets: RoleProfile[]): Promise<number> => {
  const character = rt.roles.findRole(roleId)?.character
  if (!character) return 0
  const now = rt.phone.clock.now()
  const scores = { ...character.characterAffection }
  const fresh = ratings.filter(({ targetId }) => !scores[targetId] && rt.roles.findRole(targetId))
  for (const { targetId, score, reason } of fresh) {
    const unrated: CharacterAffectionEntry = { score, history: [] }
    const entry = { id: rt.newId(), score, delta: 0, initial: true, reason, createdAt: now }
    scores[targetId] = withChange(unrated, { ...entry, source: 'ai-initial' })
  }
  const isComplete = targets.every(({ id }) => scores[id])
  const patch = { characterAffection: scores, characterAffectionLastAttemptAt: isComplete ? 0 : now }
  const changes = fresh.map(({ targetId, score }) => ({ kind: 'character' as const, targetProfileId: targetId, score }))
  await rt.affection.saveScores(roleId, 'initial', patch, changes)
  return fresh.length
}

/** Lets the role rate the others that it has met, or those of them in `targetIds`; answers how many it did. */
export const runInitialPeerRatings = async (
  rt: Runtime,
  roleId: string,
  { force = false, targetIds }: { force?: boolean; targetIds?: string[] } = {},
): Promise<number> => {
  const role = rt.roles.requireRole(roleId)
  const { characterAffectionInitVersion, characterAffectionLastAttemptAt } = role.character
  const hasJustTried =
    characterAffectionInitVersion >= CURRENT_RATING_VERSION &&
    rt.phone.clock.now() - characterAffectionLastAttemptAt < INITIAL_RATING_ATTEMPT_GAP
  if (hasJustTried && !force) return 0
  const targets = rt.affection.unratedBy(role).filter(({ id }) => targetIds?.includes(id) ?? true)
  if (!targets.length) return 0

  await note(rt, roleId, { characterAffectionInitVersion: CURRENT_RATING_VERSION, characterAffectionLastError: '' })
  try {
    return await apply(rt, roleId, await askRole(rt, roleId, targets), targets)
  } catch (error) {
    await note(rt, roleId, { characterAffectionLastError: ratingFailure(error, '其他角色首次评分失败') })
    throw error
  }
}
