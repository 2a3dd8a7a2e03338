import { expect, test } from 'vitest'
import { normalizeAffection, normalizeCharacterAffection } from './affection/affection-rules'
import { newEmbodiedState, normalizeEmbodiedState } from './body/embodied-rules'
import { normalizeEmotionState } from './emotion/emotion-rules'

const NOW = 1_700_000_000_000
const entries = (count: number) => Array.from({ length: count }, (_, id) => ({ id: String(id) }))

test.each([
  ['abc', 50],
  [null, 50],
  ['', 50],
  [130, 100],
  [-4, 0],
  [72.5, 73],
])("the user's stored score %s reads as %i", (stored, score) => {
  expect(normalizeAffection({ score: stored }, 'user').score).toBe(score)
})

test("a role's private score exists from its first rating on, and has no bounds", () => {
  expect(normalizeAffection(undefined, 'ai')).toMatchObject({ score: null, initialized: false, history: [] })
  expect(normalizeAffection({ score: 40 }, 'ai').score).toBeNull()
  expect(normalizeAffection({ history: entries(121) }, 'ai')).toMatchObject({ score: 0, initialized: true })
  expect(normalizeAffection({ history: entries(121) }, 'ai').history[0]?.id).toBe('1')
  expect(normalizeAffection({ lastRatedAt: NOW, score: -3000.4, kept: 1 }, 'ai')).toMatchObject({
    score: -3000,
    kept: 1,
  })
})

test('scores of other roles survive only when they are scores', () => {
  const stored = JSON.parse('{"a":{"score":1e300},"b":{"score":null},"c":{"history":[]},"d":5,"":{"score":1}}')
  expect(normalizeCharacterAffection(stored)).toEqual({ a: { score: Number.MAX_SAFE_INTEGER, history: [] } })
  expect(normalizeCharacterAffection([{ score: 1 }])).toEqual({})
})

test('an emotion state keeps known feelings within 0 to 100', () => {
  const values = { longing: 140, gloom: '12.6', anger: '', mania: null, malice: 'x', envy: 5 }
  expect(normalizeEmotionState({ values, reason: ' 想你 ', updatedAt: -1, history: entries(61) })).toMatchObject({
    values: { longing: 100, gloom: 13, malice: 0 },
    reason: '想你',
    updatedAt: 0,
    history: entries(61).slice(1),
  })
  expect(normalizeEmotionState({ values: [1] }).values).toEqual({})
})

test('a body is completed from what is stored of it', () => {
  expect(normalizeEmbodiedState(null, NOW)).toEqual(newEmbodiedState(NOW))
  const body = normalizeEmbodiedState(
    {
      driveAt: 500,
      drives: { libido: 7, stress: -1 },
      senses: { touch: { value: 0.5, label: '贴'.repeat(30) } },
      arousal: { processedEventIds: entries(200).map((_, at) => at), reserve: 0.2 },
      solo: { phase: 'running', mode: 'mix' },
    },
    NOW,
  )
  expect(body.drives).toMatchObject({ libido: 1, stress: 0, social: 0.1 })
  expect(body.senses.touch).toEqual({ value: 0.5, label: '贴'.repeat(24), at: 500 })
  expect(body.arousal).toMatchObject({ value: 0, at: 500, reserve: 0.2 })
  expect([body.arousal.processedEventIds.length, body.arousal.processedEventIds[0]]).toEqual([180, '20'])
  expect(body.solo).toMatchObject({ phase: 'idle', mode: 'mix', lastInteractionAt: 500 })
})
