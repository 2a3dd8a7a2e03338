import { expect, test } from 'vitest'
import { fnv1a32 } from '#src/runtime/basics/text-rules'
import { normalizeBabySystem } from './baby-rules'
import { seededFraction, seededId } from './seed-rules'
import { normalizeWorldProfile, normalizeWorldSettings, normalizeWorldState } from './world-rules'

const moment = { now: 1_700_000_000_000, timeZone: 'Asia/Shanghai' }

test('the same seed always gives the same chance', () => {
  expect([fnv1a32(''), fnv1a32('a'), fnv1a32('foobar')]).toEqual([2166136261, 0xe40c292c, 0xbf9cf968])
  expect(seededFraction('seed', 'key')).toBe(fnv1a32('seed:key') / 4_294_967_296)
  expect(seededId('timeline', 'lin:2026-01-05')).toMatch(/^timeline_[0-9a-z]+$/)
})

test('world settings take only what makes sense', () => {
  const stored = {
    userMentionLimit: 9,
    templateVersion: 1,
    moodFrequency: 'often',
    generationTime: '9:30',
    timezone: 'X/Y',
    extra: 1,
  }
  expect(normalizeWorldSettings(stored, 'Asia/Tokyo')).toEqual({
    ...normalizeWorldSettings({}, 'Asia/Tokyo'),
    userMentionLimit: 5,
  })
  expect(normalizeWorldSettings({}, 'X/Y')).toMatchObject({
    timezone: 'UTC',
    userMentionLimit: 1,
    generationTime: '23:30',
  })
  expect(normalizeWorldSettings({ timezone: ' Europe/Paris ' }, 'UTC').timezone).toBe('Europe/Paris')
})

test("a role's interests come as a list or as one text", () => {
  expect(normalizeWorldProfile({ interests: '读书，爬山, 咖啡、 猫' }).interests).toEqual([
    '读书',
    '爬山',
    '咖啡',
    '猫',
  ])
  expect(normalizeWorldProfile({ interests: [...Array(13).keys(), ''] }).interests).toHaveLength(12)
  expect(normalizeWorldProfile({ homeLocation: ' ', sleepEnd: '24:00' })).toMatchObject({
    homeLocation: '家',
    sleepEnd: '07:30',
  })
})

test('the world keeps its newest records and sound streaks', () => {
  const events = Array.from({ length: 4001 }, (_, at) => ({ id: `e${at}` }))
  const state = normalizeWorldState({
    events: [null, ...events],
    relationshipStreaks: { lin: { currentStreak: 2.6, lastLitDate: '2026-1-5', lastEvaluatedDate: '2026-01-05' } },
  })
  expect(state.events).toMatchObject(events.slice(1))
  expect(state.relationshipStreaks.lin).toEqual({
    currentStreak: 3,
    longestStreak: 0,
    lastLitDate: '',
    lastEvaluatedDate: '2026-01-05',
    timezone: '',
    updatedAt: 0,
  })
  expect(normalizeWorldState({ relationshipStreaks: [1] }).relationshipStreaks).toEqual({})
})

test('a stored nursery keeps one of each, and events without a key stay apart', () => {
  const event = { babyId: 'b', type: 'CARE_GIVEN', payload: { action: 'feed' } }
  const system = normalizeBabySystem(
    {
      babies: [{ id: 'b', name: '团团' }, { id: 'b', name: '后来的' }, 'text'],
      events: [
        { ...event, idempotencyKey: 'k' },
        { ...event, idempotencyKey: 'k' },
        { ...event, occurredAt: 1 },
        { ...event, occurredAt: 2 },
        { ...event, type: 'OTHER' },
        { type: 'CARE_GIVEN' },
      ],
      actionReceipts: [{ action: 'feed' }],
      dailySnapshots: [
        { babyId: 'b', localDate: '2026-01-02', createdAt: 2 },
        { babyId: 'b', localDate: '2026-01-01', createdAt: 1 },
      ],
    },
    moment,
  )
  expect(system.babies.map(({ name }) => name)).toEqual(['团团'])
  expect(system.babies[0]).toMatchObject({
    bornAt: moment.now,
    stage: 'newborn',
    timezone: 'Asia/Shanghai',
    needs: { satiety: 80, energy: 80, comfort: 85, hygiene: 85, stimulation: 60 },
    version: 1,
  })
  expect(system.events.map(({ occurredAt }) => occurredAt)).toEqual([moment.now, 1, 2])
  expect(system.actionReceipts).toEqual([])
  expect(system.dailySnapshots.map(({ localDate }) => localDate)).toEqual(['2026-01-01', '2026-01-02'])
  expect(normalizeBabySystem(system, { ...moment, now: moment.now + 1 })).toEqual(system)
})
