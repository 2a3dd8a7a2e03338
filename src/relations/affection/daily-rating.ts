import { HOUR_MS } from '#src/runtime/basics/date-rules'
import { toldUserName } from '#src/runtime/role/user-name-rules'
import type { Runtime } from '#src/runtime/runtime'
import type { AffectionRecord } from '../types'
import { isRepeatedRaiseReason, safeIntOr, withChange } from './affection-rules'
import {
  CURRENT_RATING_VERSION,
  correctionText,
  dailyRatingPrompt,
  dailyRatingText,
  INITIAL_RATING_ATTEMPT_GAP,
  parseAffectionRating,
  type Rating,
  ratingChatLines,
  ratingFailure,
} from './rating-rules'

const RATING_INTERVAL = 24 * HOUR_MS
const RATING_ATTEMPT_GAP = 6 * HOUR_MS

const note = async (rt: Runtime, roleId: string, attempt: Partial<AffectionRecord>): Promise<void> => {
  const record = rt.roles.findRole(roleId)?.character.aiAffection
  if (!record) return
  const aiAffection = { ...record, lastAttemptAt: rt.phone.clock.now(), ...attempt }
  rt.roles.patchCharacter(roleId, { aiAffection })
  await rt.records.persistSettings()
}

const askRole = async (rt: Runtime, roleId: string): Promise<Rating> => {
  const role = rt.roles.requireRole(roleId)
  const { score, history } = role.character.aiAffection
  const system = dailyRatingPrompt({
    role: rt.roles.withUserName(role),
    userName: toldUserName(role.character.userName),
    userContext: rt.prompts.userContextSection(),
    score,
    history,
  })
  const text = dailyRatingText(ratingChatLines(rt.records.db().messages, roleId), score === null)
  const ask = async (prompt: string) =>
    (await rt.models.askAsCharacter(role, prompt, text, `affection-daily-${roleId}`)).text
  const answer = await ask(system)
  try {
    return parseAffectionRating(answer, score)
  } catch (error) {
    return parseAffectionRating(await ask(system + correctionText(error as Error)), score)
  }
}

/** To the record as it stands now: much may have happened while the model thought. */
const apply = async (rt: Runtime, roleId: string, { value, major, reason }: Rating, isFirst: boolean) => {
  const record = rt.roles.findRole(roleId)?.character.aiAffection
  if (!record || (isFirst && record.initialized)) return
  const now = rt.phone.clock.now()
  const before = record.score ?? 0
  const score = isFirst ? value : safeIntOr(before + value, before)
  const delta = isFirst ? 0 : score - before
  const counts = isFirst || delta < 0 || (delta > 0 && !isRepeatedRaiseReason(record.history, reason))
  const entry = { id: rt.newId(), score, delta, initial: isFirst, major, reason, createdAt: now, source: 'ai' as const }
  const rated = counts ? withChange(record, entry) : record
  const aiAffection = { ...rated, initialized: true, lastRatedAt: now, lastAttemptAt: now, lastError: '' }
  await rt.affection.saveScores(roleId, 'daily', { aiAffection }, [{ kind: 'ai', score: rated.score }])
}

/** Lets the role rate the user, at most once a day; false when it is not due. */
export const runDailyAffectionRating = async (rt: Runtime, roleId: string, forceInitial = false): Promise<boolean> => {
  const record = rt.roles.requireRole(roleId).character.aiAffection
  const { initialized, lastRatedAt = 0, lastAttemptAt = 0, initialRatingVersion = 0 } = record
  const now = rt.phone.clock.now()
  const isFirst = !initialized
  const isUrgent = forceInitial || (isFirst && initialRatingVersion < CURRENT_RATING_VERSION)
  const hasJustTried = now - lastAttemptAt < (isFirst ? INITIAL_RATING_ATTEMPT_GAP : RATING_ATTEMPT_GAP)
  if (now - lastRatedAt < RATING_INTERVAL || (hasJustTried && !isUrgent)) return false

  await note(rt, roleId, { initialRatingVersion: CURRENT_RATING_VERSION, lastError: '' })
  try {
    await apply(rt, roleId, await askRole(rt, roleId), isFirst)
  } catch (error) {
    await note(rt, roleId, { lastError: ratingFailure(error, '首次评分失败') })
    throw error
  }
  return true
}
