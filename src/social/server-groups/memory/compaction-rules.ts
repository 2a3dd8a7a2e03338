import { linesByDay } from '#src/agent/history/message-text-rules'
import { estimateContextTokens } from '#src/agent/history/token-rules'
import { MINUTE_MS } from '#src/runtime/basics/date-rules'
import { extractJsonObject } from '#src/runtime/basics/loose-json-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { clamp, listOf, numberOf, oneOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { compareSeq } from '../../server/seq-rules'
import { enforceEntryCapacity, tokenOverlap } from './entry-rules'
import { countContiguity, groupLine, rawWindow } from './ingest-rules'
import {
  djb2Hex,
  GROUP_ENTRY_KINDS,
  GROUP_MEMORY_LIMITS,
  type GroupMemoryEntry,
  type GroupMemoryScope,
  type GroupRawMessage,
  groupScopeKey,
  keptEntries,
} from './scope-rules'

/** Older messages go to the role's model, which folds them into a summary and a few entries. */

export type CompactionJob = NonNullable<ReturnType<typeof buildCompactionJob>>

type ParsedEntry = Pick<GroupMemoryEntry, 'kind' | 'content' | 'participants' | 'importance' | 'expiresAt'>

export interface CompactionResult {
  summary: string
  entries: ParsedEntry[]
}

const ALGORITHM_VERSION = 'gm-compact-1'
const SHORTEST_IDLE_MS = 5 * MINUTE_MS
const SUMMARY_TOKENS = 600
const ENTRY_LENGTH = 500
/** From this overlap on, a new entry is an old one in other words. */
const SAME_ENTRY = 0.6

export const codedError = (message: string, code: string): Error => Object.assign(new Error(message), { code })

const messagesToCompact = (scope: GroupMemoryScope): GroupRawMessage[] => {
  const { raw, lastContiguousSeq } = scope.ingest
  const older = raw.slice(0, raw.length - rawWindow(scope).length)
  return older.filter(({ seq }) => compareSeq(seq, lastContiguousSeq) <= 0)
}

export const compactionTrigger = (scope: GroupMemoryScope, { idleMs = 0, nowMs = 0 } = {}) => {
  const messages = messagesToCompact(scope)
  const count = messages.length
  if (!count) return { triggered: false, reason: 'empty' }
  const tokens = messages.reduce((sum, message) => sum + estimateContextTokens(groupLine(message)), 0)
  const isIdle = idleMs >= SHORTEST_IDLE_MS && nowMs - messages[count - 1]!.at >= idleMs
  const reason =
    (tokens > GROUP_MEMORY_LIMITS.compactionTokenTrigger && 'tokens') ||
    (count >= GROUP_MEMORY_LIMITS.compactionCountTrigger && 'count') ||
    (isIdle && count >= GROUP_MEMORY_LIMITS.idleCompactionMessages && 'idle')
  return { triggered: Boolean(reason), reason: reason || 'below_threshold', tokens, count }
}

export const buildCompactionJob = (scope: GroupMemoryScope, now: number) => {
  const messages = messagesToCompact(scope).map((message) => ({ ...message }))
  if (!messages.length) return null
  const source = {
    scopeKey: groupScopeKey(scope),
    membershipEpoch: scope.membershipEpoch,
    fromSeq: messages[0]!.seq,
    throughSeq: messages[messages.length - 1]!.seq,
    sourceDigest: djb2Hex(messages),
    algorithmVersion: ALGORITHM_VERSION,
  }
  return {
    key: Object.values(source).join('::'),
    ...source,
    scopeRevision: scope.compaction.revision,
    messages,
    summaryText: scope.rollingSummary.text,
    createdAt: now,
  }
}

const COMPACTION_TASK =
  '你是一个群聊记忆整理助手。只依据给出的公开群消息输出 JSON：{"summary":"滚动摘要（保留事件顺序与未解决问题）","entries":[{"kind":"fact|agreement|relationship|event|emotion","content":"…","participants":[{"ownerUserId":"…","characterId":"…"}],"importance":0.0,"expiresAt":null}]}。摘要与条目总数受预算限制；事实与"某成员说自己……"分开；不要把玩笑、推测、否认写成事实；没有重要事实时 entries 允许为空数组；summary 不超过 600 token，每条 content 不超过 160 token；只输出 JSON。'

export const buildCompactionPrompt = (input: {
  groupName: string
  messages: GroupRawMessage[]
  existingSummary: string
}) => {
  const { groupName, messages, existingSummary } = input
  const heading = `群「${groupName}」新公开消息（seq ${messages[0]?.seq}–${messages[messages.length - 1]?.seq}）：`
  // A memory is read weeks later, so the first day has its date, too.
  const lines = linesByDay(
    messages.map((message) => ({ ...message, createdAt: message.at })),
    0,
    groupLine,
  )
  const sections = [
    existingSummary && `既有滚动摘要（覆盖更早的消息，不要原样复述）：\n${existingSummary}`,
    [heading, ...lines].join('\n'),
    '请输出覆盖以上消息的滚动摘要与记忆条目。“明天”“这周六”这类说法，按那天的日期写成几月几日。',
  ]
  return { system: COMPACTION_TASK, user: sections.filter(Boolean).join('\n\n') }
}

const parseEntry = (value: unknown): ParsedEntry => {
  const { kind, content, participants, importance, expiresAt } = recordOf(value)
  return {
    kind: oneOf(kind, GROUP_ENTRY_KINDS) ?? 'fact',
    content: textOf(content).trim(),
    participants: listOf(participants)
      .map(recordOf)
      .map((one) => ({ ownerUserId: textOf(one.ownerUserId), characterId: textOf(one.characterId) || undefined }))
      .filter(({ ownerUserId }) => ownerUserId),
    importance: clamp(numberOf(importance ?? 0.5), 0, 1),
    expiresAt: numberOf(expiresAt) || null,
  }
}

const isUsable = ({ content }: ParsedEntry) =>
  content && content.length <= ENTRY_LENGTH && estimateContextTokens(content) <= GROUP_MEMORY_LIMITS.entryTokens

export const parseCompactionResult = (text: string): CompactionResult | null => {
  const answer = extractJsonObject(text)
  const summary = textOf(answer?.summary).trim()
  if (/^(?:none)?$/i.test(summary) || estimateContextTokens(summary) > SUMMARY_TOKENS) return null
  const entries = listOf(answer?.entries).map(parseEntry).filter(isUsable)
  return { summary, entries: entries.slice(0, GROUP_MEMORY_LIMITS.blockMaxEntries) }
}

/** Drops the first lines until the text fits; a last line that is still too long is halved. */
export const shrinkSummary = (text: string, fits: (text: string) => boolean, halve: (line: string) => string) => {
  let rest = text
  while (rest && !fits(rest)) rest = rest.includes('\n') ? rest.slice(rest.indexOf('\n') + 1) : halve(rest)
  return rest
}

const rollSummary = ({ rollingSummary: old }: GroupMemoryScope, job: CompactionJob, summary: string) => {
  const stays = old.text && compareSeq(old.throughSeq ?? '0', job.fromSeq) < 0
  return {
    text: shrinkSummary(
      stays ? `${old.text}\n${summary}` : summary,
      (text) => estimateContextTokens(text) <= GROUP_MEMORY_LIMITS.rollingSummaryTokens,
      (line) => cutText(line, line.length >> 1),
    ),
    fromSeq: stays ? old.fromSeq : job.fromSeq,
    throughSeq: job.throughSeq,
    evidenceIds: job.messages.map(({ id }) => id),
    revision: old.revision + 1,
  }
}

const newEntry = (parsed: ParsedEntry, job: CompactionJob, now: number, random: () => number): GroupMemoryEntry => ({
  id: `gme_${Array.from({ length: 8 }, () => Math.floor(random() * 36).toString(36)).join('')}${now.toString(36)}`,
  scopeKey: job.scopeKey,
  kind: parsed.kind,
  content: parsed.content,
  sourceKind: 'group_public',
  sourceMessageIds: job.messages.map(({ id }) => id),
  sourceFromSeq: job.fromSeq,
  sourceThroughSeq: job.throughSeq,
  observedAt: now,
  createdAt: now,
  updatedAt: now,
  participants: parsed.participants,
  confidence: 0.7,
  sensitivity: 'unknown',
  importance: parsed.importance,
  strength: 0.4 + 0.3 * parsed.importance,
  lastRecalledAt: 0,
  recallCount: 0,
  lastStrengthenedAt: 0,
  pinned: false,
  status: 'active',
  supersedesId: null,
  expiresAt: parsed.expiresAt,
  revision: 1,
  contentDigest: djb2Hex(parsed.content),
})

/** The scope is the one of now; a result for messages that it no longer holds is refused. */
export const applyCompaction = (
  scope: GroupMemoryScope,
  job: CompactionJob | null,
  result: CompactionResult | null,
  now: number,
  random: () => number,
) => {
  if (!job || !result) throw codedError('missing compaction result', 'MISSING_RESULT')
  if (scope.compaction.revision !== job.scopeRevision) throw codedError('scope compaction changed', 'STALE_TASK')
  scope.compaction.pendingJob = null
  if (buildCompactionJob(scope, now)?.key !== job.key) throw codedError('source messages changed', 'STALE_SOURCE')

  const made: GroupMemoryEntry[] = []
  for (const parsed of result.entries) {
    const { kind, content } = parsed
    const contentDigest = djb2Hex(content)
    if ([...keptEntries(scope), ...made].some((entry) => entry.contentDigest === contentDigest)) continue
    const same = scope.entries.find(
      (entry) => entry.status === 'active' && entry.kind === kind && tokenOverlap(entry.content, content) >= SAME_ENTRY,
    )
    if (!same) made.push(newEntry(parsed, job, now, random))
    else
      Object.assign(same, {
        content,
        contentDigest,
        supersedesId: same.id,
        updatedAt: now,
        revision: same.revision + 1,
      })
  }
  const { entries, accepted, paused } = enforceEntryCapacity(scope, made, now)
  const { throughSeq, sourceDigest } = job
  scope.entries = entries
  scope.rollingSummary = rollSummary(scope, job, result.summary)
  scope.compaction = { throughSeq, sourceDigest, revision: job.scopeRevision + 1, pendingJob: null }
  scope.ingest.raw = scope.ingest.raw.filter(({ id }) => !scope.rollingSummary.evidenceIds.includes(id))
  countContiguity(scope)
  return { ok: true, added: accepted, paused }
}
