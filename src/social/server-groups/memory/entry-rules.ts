import { DAY_MS } from '#src/runtime/basics/date-rules'
import { clamp, numberOf } from '#src/runtime/basics/value-rules'
import { takeWithin, weightedTokens } from './ingest-rules'
import {
  GROUP_MEMORY_LIMITS,
  type GroupEntryKind,
  type GroupMemoryEntry,
  type GroupMemoryScope,
  keptEntries,
} from './scope-rules'

/** How what a role remembers of a group fades, falls asleep and comes to mind. */

const GROUP_ENTRY_HALF_LIFE_DAYS: Record<GroupEntryKind, number> = {
  fact: 30,
  agreement: 90,
  relationship: 90,
  event: 30,
  emotion: 7,
}

const memoryTerms = (text: string): Set<string> => new Set(text.toLowerCase().match(/[\u3400-\u9fff]|[a-z0-9_]+/g))

const sharedTerms = (terms: Set<string>, others: Set<string>) => [...terms].filter((term) => others.has(term)).length

/** The share of the first text's terms that the second has too. */
export const tokenOverlap = (text: string, other: string): number => {
  const terms = memoryTerms(text)
  return terms.size && sharedTerms(terms, memoryTerms(other)) / terms.size
}

const daysSince = (time: number, now: number) => Math.max(0, (now - time) / DAY_MS)

const isProtected = ({ pinned, kind, expiresAt }: GroupMemoryEntry, now: number) =>
  pinned || (kind === 'agreement' && (expiresAt ?? 0) > now)

export const decayedStrength = (entry: GroupMemoryEntry, now: number): number => {
  const strength = clamp(numberOf(entry.strength, 0.5), 0, 1)
  if (isProtected(entry, now)) return strength
  const days = daysSince(entry.lastRecalledAt || entry.updatedAt || entry.createdAt || now, now)
  return strength * 2 ** (-days / (GROUP_ENTRY_HALF_LIFE_DAYS[entry.kind] ?? 30))
}

/** Makes room for new entries by putting the lightest to sleep; paused when none may be. */
export const enforceEntryCapacity = (scope: GroupMemoryScope, newEntries: GroupMemoryEntry[], now: number) => {
  const { activeEntries, archivedEntries } = GROUP_MEMORY_LIMITS
  const entries = [...scope.entries]
  const having = (status: GroupMemoryEntry['status']) => entries.filter((entry) => entry.status === status)
  const lowestFirst = (status: GroupMemoryEntry['status'], measure: (entry: GroupMemoryEntry) => number) =>
    having(status)
      .filter((entry) => !isProtected(entry, now))
      .sort((one, other) => measure(one) - measure(other))
  const lightest = () => lowestFirst('active', (entry) => entry.importance * decayedStrength(entry, now))[0]
  const isFull = () => having('active').length >= activeEntries

  const accepted: GroupMemoryEntry[] = []
  for (const entry of newEntries) {
    if (isFull()) {
      const sleeper = lightest()
      if (!sleeper) continue
      Object.assign(sleeper, { status: 'dormant', updatedAt: now })
    }
    entries.push(entry)
    accepted.push(entry)
  }
  const excess = Math.max(0, having('dormant').length - archivedEntries)
  const forgotten = lowestFirst('dormant', ({ updatedAt }) => updatedAt).slice(0, excess)
  return { entries: entries.filter((entry) => !forgotten.includes(entry)), accepted, paused: isFull() && !lightest() }
}

interface RecallOptions {
  queryText: string
  nowMs: number
  limit?: number
  tokenBudget?: number
  includeDormant?: boolean
}

/** What comes to mind, best first. */
export const recallGroupEntries = (
  scope: GroupMemoryScope,
  { queryText, nowMs, limit = 8, tokenBudget = 700, includeDormant = true }: RecallOptions,
) => {
  const query = memoryTerms(queryText)
  const scored = keptEntries(scope).flatMap((entry) => {
    const terms = memoryTerms(entry.content)
    const hits = sharedTerms(terms, query)
    const relevance = query.size ? hits / clamp(terms.size, 4, 24) : 0.3
    const wakes = includeDormant && (relevance >= 0.6 || hits >= Math.min(3, query.size))
    if (entry.sensitivity === 'sensitive' || (entry.status === 'dormant' && !wakes)) return []
    const strength = decayedStrength(entry, nowMs)
    const recency = 1 / (1 + daysSince(entry.createdAt, nowMs) / 30)
    const score = 0.5 * Math.min(1, relevance) + 0.2 * strength + 0.2 * clamp(entry.importance, 0, 1) + 0.1 * recency
    return [{ entry, score, relevance, strength }]
  })
  scored.sort((one, other) => other.score - one.score || other.entry.createdAt - one.entry.createdAt)
  return takeWithin(scored, limit, tokenBudget, ({ entry }) => weightedTokens(entry.content) + 24)
}

/** What was used in a reply grows stronger, once a day. Answers the ids that did. */
export const strengthenRecalled = (scope: GroupMemoryScope, entryIds: string[], now: number): string[] => {
  const dayOf = (time: number) => Math.floor(time / DAY_MS)
  const due = keptEntries(scope).filter(
    ({ id, lastStrengthenedAt }) => entryIds.includes(id) && dayOf(lastStrengthenedAt) !== dayOf(now),
  )
  for (const entry of due) {
    Object.assign(entry, {
      strength: Math.min(1, decayedStrength(entry, now) + 0.1),
      lastRecalledAt: now,
      lastStrengthenedAt: now,
      updatedAt: now,
      recallCount: entry.recallCount + 1,
    })
  }
  return due.map(({ id }) => id)
}
