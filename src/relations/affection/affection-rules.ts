import { bareText, cutText, oneLine } from '#src/runtime/basics/text-rules'
import { clamp, isRecord, nonNegative, numberOf, recordOf, shortText, textOf } from '#src/runtime/basics/value-rules'
import { affectionHistoryShape } from '#src/runtime/shapes/role-shape-rules'
import { makeSound } from '#src/runtime/shapes/shape-rules'
import type { AffectionHistoryEntry, AffectionRecord, CharacterAffectionEntry } from '../types'

/** "ai" is the role's private score of the user, "user" the user's score of the role. */
export type AffectionKind = 'ai' | 'user'

const KEPT_HISTORY = 120
export const AFFECTION_ERROR_LENGTH = 240

export const newAffection = (kind: AffectionKind): AffectionRecord =>
  kind === 'user'
    ? { score: 50, history: [] }
    : {
        score: null,
        initialized: false,
        lastRatedAt: 0,
        lastAttemptAt: 0,
        initialRatingVersion: 0,
        lastError: '',
        history: [],
      }

/** The user's scores run from 0 to 100. */
export const affectionScore = (value: unknown, fallback = 50): number =>
  clamp(Math.round(numberOf(value, fallback)), 0, 100)

/** The roles' private scores know no bounds but those of whole numbers. */
export const safeIntOr = (value: unknown, fallback: number): number =>
  clamp(Math.round(numberOf(value, fallback)), Number.MIN_SAFE_INTEGER, Number.MAX_SAFE_INTEGER)

const recentHistory = (history: unknown): AffectionHistoryEntry[] =>
  makeSound(affectionHistoryShape, history).slice(-KEPT_HISTORY)

export const normalizeAffection = (value: unknown, kind: AffectionKind): AffectionRecord => {
  const stored = recordOf(value)
  const record = { ...newAffection(kind), ...stored, history: recentHistory(stored.history) }
  if (kind === 'user') return { ...record, score: affectionScore(stored.score) }

  const lastRatedAt = nonNegative(stored.lastRatedAt)
  const initialized = stored.initialized === true || record.history.length > 0 || lastRatedAt > 0
  return {
    ...record,
    initialized,
    score: initialized ? safeIntOr(stored.score, 0) : null,
    lastRatedAt,
    lastAttemptAt: nonNegative(stored.lastAttemptAt),
    initialRatingVersion: nonNegative(stored.initialRatingVersion),
    lastError: shortText(stored.lastError, AFFECTION_ERROR_LENGTH),
  }
}

/** A role's scores of the other roles, by their ids. */
export const normalizeCharacterAffection = (value: unknown): Record<string, CharacterAffectionEntry> =>
  Object.fromEntries(
    Object.entries(recordOf(value)).flatMap(([roleId, entry]) =>
      roleId && isRecord(entry) && Number.isFinite(numberOf(entry.score, Number.NaN))
        ? [[roleId, { score: safeIntOr(entry.score, 0), history: recentHistory(entry.history) }]]
        : [],
    ),
  )

export const shortReason = (reason: unknown): string => cutText(oneLine(textOf(reason)), 180)

/** An ordinary change of mind is 5 or 10, never more; 0 for no change at all. */
export const affectionStep = (delta: number): number => Math.sign(delta) * (Math.abs(delta) < 7.5 ? 5 : 10)

/** The same kind word does not count twice. */
export const isRepeatedRaiseReason = (history: AffectionHistoryEntry[], reason: string): boolean => {
  const bare = bareText(reason)
  return history
    .slice(-24)
    .map((entry) => bareText(entry.reason))
    .some((old) => old !== '' && (old === bare || (bare.length >= 6 && (old.includes(bare) || bare.includes(old)))))
}

/** The record after a change, which its history remembers. */
export const withChange = <Record extends { history: AffectionHistoryEntry[] }>(
  record: Record,
  entry: AffectionHistoryEntry,
): Record => ({ ...record, score: entry.score, history: recentHistory([...record.history, entry]) })
