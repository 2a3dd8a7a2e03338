import { describe, expect, test } from 'vitest'
import { createTurnTracker, evaluateGroupTurn, normalizeTurnSettings } from './turn-rules'

const NOW = 1_800_000_000_000

describe('turn limits', () => {
  const turn = (speakers: string, state = {}, settings = {}) =>
    evaluateGroupTurn({
      recentMessages: [...speakers]
        .map((who, at) => ({ seq: `${at + 8}`, userId: 'u', characterId: who === '.' ? null : who }))
        .reverse(),
      characterKey: 'c:u:C',
      nowMs: NOW,
      settings,
      state,
    })

  test.each([
    ['C.AB', undefined],
    ['.ABD', 'group_ai_limit'],
    ['.CA', 'role_consecutive_limit'],
  ])('after %s: %s', (speakers, reason) => {
    expect(turn(speakers)).toEqual({ allow: !reason, reason })
  })

  test('the pace holds, and quick questions do not lift the limit of the hour', () => {
    expect(turn('.AB', {}, { maxChainDepth: 1 })).toMatchObject({ reason: 'chain_depth_limit' })
    const tracker = createTurnTracker()
    const afterSending = (at: number) => {
      tracker.countDraft('g', 'C', at)
      tracker.noteSent('g', 'C', at)
      return turn('.', tracker.state('g', 'C'), { maxPerHour: 2 })
    }
    afterSending(NOW - 3_700_000)
    expect(afterSending(NOW - 10_000)).toMatchObject({ reason: 'min_interval', waitMs: 10_000 })
    expect(afterSending(NOW - 5000)).toMatchObject({ reason: 'hourly_limit' })
    expect(
      Object.values(
        normalizeTurnSettings({ maxGroupAiReplies: '', minIntervalSec: 5, maxPerHour: 99.6, maxChainDepth: 'x' }),
      ),
    ).toEqual([1, 1, 2, 20, 30])
  })
})
