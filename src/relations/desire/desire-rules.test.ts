import { expect, test } from 'vitest'
import type { DesireTag } from '#src/agent/types'
import type { DesireState } from '../types'
import { advanceDesire, applyDesireTag } from './desire-rules'
import { desireNowPrompt, desireStatePrompt, desireView } from './desire-text-rules'

const HOUR = 3_600_000
const NOW = new Date(2026, 2, 2, 21, 5).getTime()
const stored = (fields: Partial<DesireState>) => fields as DesireState
const tag = (fields: Partial<DesireTag> = {}): DesireTag => ({ delta: 0, event: 'none', note: '', ...fields })

test.each([
  ['it grows from the second hour on', { level: 20, lastInteractionAt: NOW - 3 * HOUR }, 38, 'closeness'],
  ['slowly after a release', { level: 10, lastInteractionAt: NOW - 2 * HOUR, refractoryUntil: NOW + HOUR }, 12, ''],
  ['never before the first reply', { level: 20 }, 20, 'closeness'],
  ['up to a hundred', { level: 80, lastInteractionAt: NOW - 90 * HOUR }, 100, 'intimacy'],
])('%s', (_, fields, level, want) => {
  expect(advanceDesire(stored(fields), NOW)).toMatchObject({ level, want })
})

test('it knows since when it has been at its height', () => {
  const lastInteractionAt = NOW - 3 * HOUR
  const state = advanceDesire(stored({ level: 80, lastInteractionAt }), NOW)
  expect(state).toMatchObject({ level: 98, maxedSince: lastInteractionAt + HOUR + (15 / 9) * HOUR })
  expect(desireStatePrompt(state, NOW + 4 * HOUR, 'subtle')).toContain('你已经憋了 4 个小时')
})

test('a reply moves it, and an event leaves its trace', () => {
  const half = stored({ level: 50, edgeCount: 1 })
  const cases: [Partial<DesireTag>, Partial<DesireState>][] = [
    [{ delta: 20 }, { level: 70, edgeCount: 1, refractoryUntil: 0 }],
    [
      { event: 'edge', delta: -10 },
      { level: 54, edgeCount: 2 },
    ],
    [
      { event: 'release', delta: -40 },
      { level: 10, edgeCount: 0, refractoryUntil: NOW + 3 * HOUR },
    ],
    [{ event: 'self' }, { level: 18, refractoryUntil: NOW + 2.5 * HOUR, selfPendingMention: true }],
  ]
  for (const [told, expected] of cases) {
    expect(applyDesireTag(half, tag(told), NOW)).toMatchObject({ ...expected, lastInteractionAt: NOW })
  }
  expect(applyDesireTag(half, tag(), NOW).events).toEqual([])
  const told = applyDesireTag(applyDesireTag(half, tag({ event: 'self' }), NOW), tag({ note: '想你' }), NOW)
  expect(told.selfPendingMention).toBe(false)
  expect(desireView(told, NOW, 'subtle').events.map(({ text }) => text)).toEqual([
    '3月2日 21:05 · 变化 · 18→18 · 想你',
    '3月2日 21:05 · 自己解决 · 50→18',
  ])
})

test('the wording is explicit unless the user wants it subtle', () => {
  const high = stored({ level: 90 })
  const [subtle, explicit] = (['subtle', 'explicit'] as const).map((wording) => desireNowPrompt(high, NOW, wording))
  expect(subtle).not.toBe(explicit)
  expect(subtle).not.toContain('做爱')
  expect(desireNowPrompt(stored({ level: 59 }), NOW, 'explicit')).toBe('')
})
