import { describe, expect, test } from 'vitest'
import { DAY_MS } from '#src/runtime/basics/date-rules'
import { buildGroupReplyContext, groupReplyContextCap } from '../replies/reply-context-rules'
import { applyCompaction, buildCompactionJob, compactionTrigger, parseCompactionResult } from './compaction-rules'
import { decayedStrength, recallGroupEntries, strengthenRecalled } from './entry-rules'
import { contiguousRanges, ingestGroupMessages, rawWindow } from './ingest-rules'
import {
  changeMembershipEpoch,
  clearGroupScope,
  deleteGroupEntry,
  type GroupMemoryScope,
  newGroupScope,
} from './scope-rules'

const NOW = 1_800_000_000_000

const line = (seq: number, body = `第${seq}句`) => ({
  id: `m${seq}`,
  seq: `${seq}`,
  userId: 'u',
  characterId: null,
  name: '小林',
  body,
  at: NOW,
})
const lines = (from: number, to: number, body?: string) =>
  Array.from({ length: to - from + 1 }, (_, at) => line(from + at, body))

const scopeWith = (messages = lines(1, 60)) => {
  const scope = newGroupScope(
    { serverScope: 's', ownerUserId: 'u', localProfileId: 'r', serverCharacterId: 'r', groupId: 'g' },
    NOW,
  )
  ingestGroupMessages(scope, messages)
  return scope
}

const resultOf = (summary: string, ...contents: string[]) =>
  parseCompactionResult(JSON.stringify({ summary, entries: contents.map((content) => ({ content })) }))

const compact = (scope: GroupMemoryScope, summary: string, ...contents: string[]) =>
  applyCompaction(scope, buildCompactionJob(scope, NOW), resultOf(summary, ...contents), NOW, Math.random)

describe('taking messages in', () => {
  test('a gap holds the count', () => {
    expect(
      contiguousRanges(
        [9, 1, 2, 3, 5, 6].map((seq) => line(seq)),
        '0',
      ),
    ).toEqual({
      contiguousThrough: '3',
      pendingRanges: ['5', '6', '9'].map((to) => ({ from: '4', to })),
    })
  })

  test('what is known, compacted or cleared is not taken again', () => {
    const scope = scopeWith([line(0), ...lines(1, 60), line(60)])
    expect(compactionTrigger(scope)).toMatchObject({ reason: 'count', count: 40 })
    compact(scope, '早先')
    expect(ingestGroupMessages(scope, lines(2, 61))).toEqual({ added: 1, contiguousThrough: '61' })
    ingestGroupMessages(scope, [line(120)])
    clearGroupScope(scope, NOW)
    expect(ingestGroupMessages(scope, lines(100, 121))).toEqual({ added: 1, contiguousThrough: '121' })
  })

  test('memory starts in a group with a past, and goes on after the list ran over', () => {
    const scope = scopeWith(lines(941, 1000))
    compact(scope, '早先')
    ingestGroupMessages(scope, lines(1002, 1060))
    expect(compactionTrigger(scope)).toMatchObject({ triggered: false, count: 20 })
    ingestGroupMessages(scope, lines(1061, 1600))
    expect(buildCompactionJob(scope, NOW)).toMatchObject({ fromSeq: '1101', throughSeq: '1580' })
  })

  test('joining anew empties the messages and never lowers what may be seen', () => {
    const scope = scopeWith()
    expect(changeMembershipEpoch(scope, 1, '90', NOW)).toBe(false)
    changeMembershipEpoch(scope, 2, '90', NOW)
    changeMembershipEpoch(scope, 3, '10', NOW)
    expect(scope.ingest).toMatchObject({ raw: [], lastContiguousSeq: '90' })
  })

  test('the newest message is in the window however long it is', () => {
    expect(rawWindow(scopeWith([line(1), line(2, '长'.repeat(3000))])).map(({ seq }) => seq)).toEqual(['2'])
  })
})

describe('compaction', () => {
  test("a model's answer is made sound, or refused whole", () => {
    const entries = [
      { content: '长'.repeat(200) },
      { content: '甲', kind: 'joke', importance: 'x' },
      ...Array(6).fill({ content: '乙' }),
    ]
    const parsed = parseCompactionResult(`好的 [1]：${JSON.stringify({ summary: ' 近况 ', entries })}`)!
    expect(parsed.entries.map(({ kind, importance }) => `${kind} ${importance}`)).toEqual([
      'fact 0',
      ...Array(4).fill('fact 0.5'),
    ])
    expect([resultOf('none', '甲'), resultOf('长'.repeat(600)), parseCompactionResult('(空回复)')]).toEqual([
      null,
      null,
      null,
    ])
  })

  test('summaries roll on, and an entry in other words takes the place of the old one', () => {
    const scope = scopeWith()
    compact(scope, '早先', '周六一起去爬山', '小林养猫')
    deleteGroupEntry(scope, scope.entries[1]!.id, NOW)
    ingestGroupMessages(scope, lines(61, 100))
    compact(scope, '后来', '我们周六一起去爬山吧', '小林养猫')
    expect(scope.rollingSummary).toMatchObject({ text: '早先\n后来', fromSeq: '1', throughSeq: '80' })
    expect(scope.entries.map(({ content, status, revision }) => [content, status, revision])).toEqual([
      ['我们周六一起去爬山吧', 'active', 2],
      ['小林养猫', 'deleted', 1],
      ['小林养猫', 'active', 1],
    ])
  })

  test.each([
    ['STALE_TASK', (scope: GroupMemoryScope) => clearGroupScope(scope, NOW)],
    ['STALE_SOURCE', (scope: GroupMemoryScope) => ingestGroupMessages(scope, [line(61)])],
  ])('a late result is refused as %s', (code, meanwhile) => {
    const scope = scopeWith()
    const job = buildCompactionJob(scope, NOW)
    meanwhile(scope)
    expect(() => applyCompaction(scope, job, resultOf('早先', '甲'), NOW, Math.random)).toThrow(
      expect.objectContaining({ code }),
    )
    expect(scope.entries).toEqual([])
  })

  test('a full memory puts its lightest entry to sleep, and pauses when all are pinned', () => {
    const scope = scopeWith()
    compact(scope, '早先', '甲')
    scope.entries = Array.from({ length: 200 }, (_, at) => ({
      ...scope.entries[0]!,
      id: `e${at}`,
      importance: at === 7 ? 0.1 : 0.5,
    }))
    ingestGroupMessages(scope, lines(61, 100))
    compact(scope, '后来', '乙')
    expect(scope.entries.filter(({ status }) => status === 'dormant').map(({ id }) => id)).toEqual(['e7'])
    for (const entry of scope.entries) entry.pinned = true
    ingestGroupMessages(scope, lines(101, 140))
    expect(compact(scope, '再后来', '丙')).toMatchObject({ added: [], paused: true })
  })
})

test('entries fade unless they are protected, wake when spoken of, and grow once a day', () => {
  const scope = scopeWith()
  compact(scope, '早先', '小林养猫', '周六爬山')
  const [cat, hike] = scope.entries
  const later = NOW + 30 * DAY_MS
  const promise = { ...cat!, kind: 'agreement' as const, expiresAt: later + 1 }
  expect([cat!, { ...cat!, pinned: true }, promise].map((entry) => decayedStrength(entry, later))).toEqual([
    0.275, 0.55, 0.55,
  ])

  hike!.status = 'dormant'
  const recalled = (queryText: string) =>
    recallGroupEntries(scope, { queryText, nowMs: later }).map(({ entry }) => entry.content)
  expect(recalled('今天天气好')).toEqual(['小林养猫'])
  expect(recalled('周六还爬山吗')).toEqual(['周六爬山', '小林养猫'])

  for (const at of [later, later + 1]) strengthenRecalled(scope, [cat!.id], at)
  expect(cat).toMatchObject({ strength: 0.375, recallCount: 1 })
})

describe('the prompt', () => {
  const input = { memberName: '阿<宁>', personaPublic: '', publicMembers: [], privateRecalls: [] }
  const build = (scope: GroupMemoryScope, more = {}, contextWindow = 0) =>
    buildGroupReplyContext(scope, { ...input, ...more }, { contextWindow, nowMs: NOW + 60 * DAY_MS })

  test('a small window or a huge persona leaves no room', () => {
    expect([0, 8000, 4000, 2500].map(groupReplyContextCap)).toEqual([6400, 6400, 2400, null])
    expect(build(scopeWith(), { personaPublic: '长'.repeat(4800) })).toMatchObject({
      reason: 'context_window_too_small',
    })
  })

  test('under pressure every section gives way, and the cap holds', () => {
    const scope = scopeWith()
    compact(scope, `开头${'中'.repeat(500)}结尾`, '小林养猫')
    ingestGroupMessages(scope, lines(61, 80, '话'.repeat(60)))
    const context = build(scope, { privateRecalls: [{ id: 'p', text: '私'.repeat(300) }] }, 4000)
    if (!context.ok) throw new Error(context.reason)
    expect(context.usedTokens).toBeLessThanOrEqual(2400)
    expect(context.system).toContain('「阿&lt;宁&gt;」')
    expect(context.user).toMatch(
      /^【本群近况摘要】\n中+结尾\n\n【你在本群的记忆】\n- 小林养猫（写于.*）（不确定，可能已过时）\n\n【本群近期消息】\n/,
    )
    expect(context.dropped).toEqual(expect.arrayContaining(['private:p', 'raw:80']))
  })

  test('a message longer than the whole budget is cut, never lost', () => {
    for (let length = 2040; length < 2640; length += 5) {
      expect(build(scopeWith([line(1, '长'.repeat(length))]))).toMatchObject({ dropped: [] })
    }
  })
})
