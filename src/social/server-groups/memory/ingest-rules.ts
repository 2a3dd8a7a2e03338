import { estimateContextTokens } from '#src/agent/history/token-rules'
import { oneLine } from '#src/runtime/basics/text-rules'
import { displayNameOf } from '../../server/reply-rules'
import { bySeq, compareSeq, nextSeq } from '../../server/seq-rules'
import type { ServerMessage } from '../../types'
import {
  GROUP_MEMORY_LIMITS,
  type GroupMemoryScope,
  type GroupRawMessage,
  laterSeq,
  type SeqRange,
} from './scope-rules'

/** The group's messages as they come in, word for word. */

export const weightedTokens = (text: string): number => Math.ceil(estimateContextTokens(text) * 1.2)

/** Always one line: with line breaks a member could forge the owner's words, or the draft that a check is to judge. */
export const groupLine = ({ name, body }: Pick<GroupRawMessage, 'name' | 'body'>): string =>
  oneLine(`[${name}]: ${body}`)

export const toRawMessage = (message: ServerMessage, now: number): GroupRawMessage => ({
  id: message.id,
  seq: message.seq || '0',
  userId: message.from.userId,
  characterId: message.characterId || null,
  name: message.characterName || displayNameOf(message.from, '成员'),
  body: message.body,
  at: Date.parse(message.at) || now,
})

/** How far the messages follow the base without a gap, and what is missing beyond. */
export const contiguousRanges = (raw: GroupRawMessage[], base: string) => {
  let through = base
  const pendingRanges: SeqRange[] = []
  for (const { seq } of [...raw].sort(bySeq)) {
    const from = nextSeq(through)
    const distance = compareSeq(seq, from)
    if (distance === 0) through = seq
    else if (distance > 0 && seq !== pendingRanges[pendingRanges.length - 1]?.to) pendingRanges.push({ from, to: seq })
  }
  return { contiguousThrough: through, pendingRanges }
}

const scopeWatermark = (scope: GroupMemoryScope): string => laterSeq(scope.visibleFromSeq, scope.compaction.throughSeq)

export const countContiguity = (scope: GroupMemoryScope, base = scopeWatermark(scope)): void => {
  const { contiguousThrough, pendingRanges } = contiguousRanges(scope.ingest.raw, base)
  scope.ingest.lastContiguousSeq = contiguousThrough
  scope.ingest.pendingRanges = pendingRanges
}

export const ingestGroupMessages = (scope: GroupMemoryScope, messages: GroupRawMessage[]) => {
  const { ingest, compaction } = scope
  // Pages overlap what was compacted. Taken in again, it would be summed up twice and bring deleted entries back.
  const doneWith = laterSeq(scope.clearedThroughSeq, compaction.throughSeq)
  const known = new Set(ingest.raw.map(({ id }) => id))
  const taken = messages.filter(({ id, seq }) => id && compareSeq(seq, doneWith) > 0 && !known.has(id) && known.add(id))
  if (taken.length) {
    const all = [...ingest.raw, ...taken].sort(bySeq)
    ingest.raw = all.slice(-GROUP_MEMORY_LIMITS.rawCapMessages)
    ingest.sourceRevision += 1
    // What lies before the first page, or has fallen out of the list, never comes: waiting for it would stop the memory.
    const startsAnew = !compaction.sourceDigest || all.length > ingest.raw.length
    countContiguity(scope, laterSeq(scopeWatermark(scope), startsAnew ? ingest.raw[0]!.seq : '0'))
  }
  return { added: taken.length, contiguousThrough: ingest.lastContiguousSeq }
}

/** The first items that fit both limits; the very first whatever it costs. */
export const takeWithin = <Item>(items: Item[], most: number, budget: number, cost: (item: Item) => number): Item[] => {
  let used = 0
  return items.slice(0, Math.max(1, most)).filter((item, at) => {
    used += cost(item)
    return at === 0 || used <= budget
  })
}

/** The newest messages, which the role reads as they were written; oldest first. */
export const rawWindow = ({ ingest }: GroupMemoryScope): GroupRawMessage[] => {
  const { rawWindowMessages, rawWindowTokens } = GROUP_MEMORY_LIMITS
  const newestFirst = [...ingest.raw].reverse()
  return takeWithin(newestFirst, rawWindowMessages, rawWindowTokens, (one) => weightedTokens(groupLine(one))).reverse()
}
