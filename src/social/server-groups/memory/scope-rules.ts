import { djb2 } from '#src/runtime/basics/text-rules'
import { listOf, numberOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { compareSeq } from '../../server/seq-rules'

/** The record of what one role remembers of one server group. It never leaves the phone. */

export interface GroupAccount {
  /** The server's base address. */
  serverScope: string
  ownerUserId: string
}

/** That role on the server answers from this phone, as this local role. */
export interface GroupMemoryBinding extends GroupAccount {
  localProfileId: string
  serverCharacterId: string
}

export interface ScopeIdentity extends GroupMemoryBinding {
  groupId: string
  /** These count only when the scope is made. */
  groupName?: string
  membershipEpoch?: number
  visibleFromSeq?: string
  roleBindingRevision?: number
}

export const POLICY_SWITCHES = ['memoryEnabled', 'privateRecallEnabled', 'intimacyFilterEnabled'] as const
export type PolicySwitches = Record<(typeof POLICY_SWITCHES)[number], boolean>

export interface GroupMemoryPolicy extends PolicySwitches {
  generationMode: string
  /** Counted on this phone; the server has a count of its own. */
  revision: number
  updatedAt: number
}

export interface GroupRawMessage {
  id: string
  seq: string
  userId: string
  /** Null when a person spoke. */
  characterId: string | null
  name: string
  body: string
  at: number
}

export const GROUP_ENTRY_KINDS = ['fact', 'agreement', 'relationship', 'event', 'emotion'] as const
export type GroupEntryKind = (typeof GROUP_ENTRY_KINDS)[number]

export interface GroupMemoryEntry {
  id: string
  scopeKey: string
  kind: GroupEntryKind
  content: string
  sourceKind: 'group_public'
  sourceMessageIds: string[]
  sourceFromSeq: string
  sourceThroughSeq: string
  observedAt: number
  createdAt: number
  updatedAt: number
  participants: { ownerUserId: string; characterId?: string }[]
  confidence: number
  sensitivity: 'unknown' | 'sensitive'
  importance: number
  strength: number
  lastRecalledAt: number
  recallCount: number
  lastStrengthenedAt: number
  pinned: boolean
  status: 'active' | 'dormant' | 'deleted'
  supersedesId: string | null
  expiresAt: number | null
  revision: number
  contentDigest: string
}

export interface SeqRange {
  from: string
  to: string
}

export interface GroupMemoryScope extends Required<ScopeIdentity> {
  schemaVersion: 1
  policy: GroupMemoryPolicy
  ingest: { lastContiguousSeq: string; pendingRanges: SeqRange[]; sourceRevision: number; raw: GroupRawMessage[] }
  compaction: {
    throughSeq: string
    sourceDigest: string
    revision: number
    pendingJob: { key: string; sourceDigest: string } | null
  }
  rollingSummary: {
    text: string
    fromSeq: string | null
    throughSeq: string | null
    evidenceIds: string[]
    revision: number
  }
  entries: GroupMemoryEntry[]
  tombstones: { id: string; revision: number; deletedAt: number }[]
  /** Messages up to here are never taken in again. */
  clearedThroughSeq: string
  revision: number
  createdAt: number
  updatedAt: number
}

export const GROUP_MEMORY_LIMITS = {
  activeEntries: 200,
  archivedEntries: 800,
  entryTokens: 160,
  blockMaxEntries: 5,
  rollingSummaryTokens: 700,
  rawWindowMessages: 20,
  rawWindowTokens: 2500,
  compactionTokenTrigger: 3000,
  compactionCountTrigger: 40,
  idleCompactionMessages: 12,
  rawCapMessages: 500,
}

const KEY_PARTS = ['serverScope', 'ownerUserId', 'localProfileId', 'serverCharacterId', 'groupId'] as const

export const groupScopeKey = (identity: ScopeIdentity): string =>
  KEY_PARTS.map((part) => textOf(identity[part])).join('|')

export const isOfAccount = (binding: GroupAccount, { serverScope, ownerUserId }: GroupAccount): boolean =>
  binding.serverScope === serverScope && binding.ownerUserId === ownerUserId

export const laterSeq = (one: string, other: string): string => (compareSeq(one, other) < 0 ? other : one)

const countOf = (value: unknown) => Math.max(1, Math.floor(numberOf(value, 1)))

export const newGroupScope = (identity: ScopeIdentity, now: number): GroupMemoryScope => ({
  schemaVersion: 1,
  serverScope: textOf(identity.serverScope),
  ownerUserId: textOf(identity.ownerUserId),
  localProfileId: textOf(identity.localProfileId),
  serverCharacterId: textOf(identity.serverCharacterId),
  groupId: textOf(identity.groupId),
  groupName: textOf(identity.groupName),
  membershipEpoch: countOf(identity.membershipEpoch),
  visibleFromSeq: textOf(identity.visibleFromSeq) || '0',
  roleBindingRevision: countOf(identity.roleBindingRevision),
  policy: {
    memoryEnabled: true,
    intimacyFilterEnabled: true,
    privateRecallEnabled: true,
    generationMode: 'owner_device',
    revision: 1,
    updatedAt: now,
  },
  ingest: { lastContiguousSeq: '0', pendingRanges: [], sourceRevision: 1, raw: [] },
  compaction: { throughSeq: '0', sourceDigest: '', revision: 0, pendingJob: null },
  rollingSummary: { text: '', fromSeq: null, throughSeq: null, evidenceIds: [], revision: 0 },
  entries: [],
  tombstones: [],
  clearedThroughSeq: '0',
  revision: 0,
  createdAt: now,
  updatedAt: now,
})

export const isScopeOf = (stored: unknown, identity: ScopeIdentity): stored is GroupMemoryScope => {
  const record = recordOf(stored)
  return record.schemaVersion === 1 && KEY_PARTS.every((part) => record[part] === textOf(identity[part]))
}

export const normalizeGroupScope = (scope: GroupMemoryScope, now: number): GroupMemoryScope => {
  const empty = newGroupScope(scope, now)
  return {
    ...empty,
    ...scope,
    policy: { ...empty.policy, ...scope.policy },
    ingest: { ...empty.ingest, ...scope.ingest },
    compaction: { ...empty.compaction, ...scope.compaction },
    rollingSummary: { ...empty.rollingSummary, ...scope.rollingSummary },
    entries: listOf(scope.entries),
    tombstones: listOf(scope.tombstones),
    clearedThroughSeq: textOf(scope.clearedThroughSeq) || '0',
  }
}

export const clearGroupScope = (scope: GroupMemoryScope, now: number): void => {
  const { ingest, compaction, rollingSummary } = scope
  const through = ingest.raw.map(({ seq }) => seq).reduce(laterSeq, ingest.lastContiguousSeq)
  scope.entries = []
  scope.tombstones = []
  scope.rollingSummary = { ...newGroupScope(scope, now).rollingSummary, revision: rollingSummary.revision + 1 }
  scope.compaction = { throughSeq: through, sourceDigest: '', revision: compaction.revision + 1, pendingJob: null }
  scope.ingest = { ...ingest, raw: [], pendingRanges: [], lastContiguousSeq: through }
  scope.clearedThroughSeq = through
  scope.updatedAt = now
}

/** The role has joined the group anew. What it had already made of the group stays. */
export const changeMembershipEpoch = (
  scope: GroupMemoryScope,
  epoch: number,
  visibleFromSeq: string,
  now: number,
): boolean => {
  if (countOf(epoch) === scope.membershipEpoch) return false
  scope.membershipEpoch = countOf(epoch)
  scope.visibleFromSeq = laterSeq(scope.visibleFromSeq, visibleFromSeq)
  scope.ingest = { ...scope.ingest, raw: [], pendingRanges: [], lastContiguousSeq: scope.visibleFromSeq }
  scope.compaction.pendingJob = null
  scope.updatedAt = now
  return true
}

export const deleteGroupEntry = (scope: GroupMemoryScope, entryId: string, now: number): boolean => {
  const entry = scope.entries.find(({ id }) => id === entryId)
  if (!entry) return false
  Object.assign(entry, { status: 'deleted', updatedAt: now })
  scope.tombstones.push({ id: entry.id, revision: entry.revision + 1, deletedAt: now })
  return true
}

export const keptEntries = ({ entries }: GroupMemoryScope): GroupMemoryEntry[] =>
  entries.filter(({ status }) => status !== 'deleted')

export const pinGroupEntry = (scope: GroupMemoryScope, entryId: string, pinned: boolean, now: number): boolean => {
  const entry = keptEntries(scope).find(({ id }) => id === entryId)
  if (entry) Object.assign(entry, { pinned, updatedAt: now })
  return Boolean(entry)
}

export const djb2Hex = (value: unknown): string =>
  djb2(typeof value === 'string' ? value : JSON.stringify(value)).toString(16)
