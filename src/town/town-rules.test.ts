import { expect, test } from 'vitest'
import type { TimelineEntry, WorldTimeline } from '#src/life/types'
import { normalizeWorldProfile } from '#src/life/world-rules'
import { HOUR_MS, MINUTE_MS } from '#src/runtime/basics/date-rules'
import type { RoleProfile } from '#src/runtime/types'
import { addInvitation, advanceInvitations, respondInvitation } from './invitation-rules'
import { applyLifePlan, placeCharactersByLife, planCityLife } from './places/life-placement-rules'
import { addCustomPlace, cityPlacesFor, findCityPlace, homeSlot } from './places/place-rules'
import { recordVisit } from './places/visit-rules'
import { normalizeCityState } from './state-rules'
import type { CityPosition, CityState } from './types'

const NOON = Date.UTC(2026, 2, 3, 4)
const at = (hour: number, minute = 0) => NOON + (hour - 12) * HOUR_MS + minute * MINUTE_MS

const lin = {
  id: 'lin',
  character: {
    name: '林',
    userName: '',
    worldProfile: normalizeWorldProfile({ workLocation: '花艺工作室', interests: ['咖啡'] }),
  },
} as RoleProfile

const town = (stored: object = {}): CityState => normalizeCityState({ enabled: true, ...stored })
const placesOf = (state: CityState) => cityPlacesFor(state, [lin])

const entry = (id: string, start: number, end: number, more: Partial<TimelineEntry> = {}): TimelineEntry => ({
  id,
  startAt: start,
  endAt: end,
  activityType: 'personal',
  title: '自己的时间',
  description: '',
  location: '家',
  participants: [],
  moodType: '',
  moodText: '',
  source: 'identity_generated',
  sourceEventIds: [],
  isUserPresent: false,
  sortOrder: 0,
  ...more,
})

const day = (...entries: TimelineEntry[]) =>
  ({
    id: 'day',
    characterId: 'lin',
    localDate: '2026-03-03',
    timezone: 'Asia/Shanghai',
    status: 'generated',
    version: 1,
    entries,
  }) as WorldTimeline

test('places are found by id or name, and one name keeps one place', () => {
  const state = town()
  const places = placesOf(state)
  expect([' 咖啡厅 ', 'cafe', 'user-home', '月球'].map((key) => findCityPlace(places, key)?.id)).toEqual([
    'cafe',
    'cafe',
    'user-home',
    undefined,
  ])
  const add = (name: string, x: unknown, y: unknown) =>
    addCustomPlace(state, { name, x, y }, { id: 'new', places: placesOf(state) })
  expect(add('咖啡厅', 1, 1)).toBe(state)
  expect(add('旧书摊', 'abc', -5).places).toMatchObject([{ id: 'new', name: '旧书摊', x: 50, y: 3, owner: 'user' }])
  expect([0, 6, 31, 32, 36].map(homeSlot)).toEqual([
    [10, 68],
    [14, 63],
    [46, 75],
    [48, 75],
    [46, 73],
  ])
})

test.each([
  ['from somewhere far', 'cafe', [], [0, 26]],
  ['from nearby', 'bar', [], [0, 11]],
  ['from nowhere', '', [], [0, 15]],
  ['from there', 'beach', [], [0, 0]],
  ['after work', 'bar', [[at(12, 30), at(18)]], [360, 371]],
  ['never, when the day and the night are taken', '', [[at(12, 30), at(35)]], '这段时间的安排太满'],
] as const)('a role that accepts goes %s', (_case, from, blocks, expected) => {
  const position: CityPosition = { placeId: from, at: NOON, until: at(16), source: 'life', visibility: 'public' }
  const invited = addInvitation(town({ positions: from ? { lin: position } : {} }), {
    id: 'i',
    key: 'i',
    actorId: 'lin',
    sender: 'user',
    placeId: 'beach',
    now: NOON,
  })
  const busy = blocks.map(([startAt, endAt]) => ({ startAt, endAt }))
  const answer = () =>
    respondInvitation(invited, { id: 'i', responder: 'lin', accept: true, places: placesOf(invited), busy, now: NOON })
  if (typeof expected === 'string') return expect(answer).toThrow(expected)
  const { departAt = 0, arriveAt = 0, endsAt } = answer().invitations[0]!
  expect([(departAt - NOON) / MINUTE_MS, (arriveAt - NOON) / MINUTE_MS]).toEqual(expected)
  expect(endsAt).toBe(arriveAt + HOUR_MS)
})

test('a stay ends when work calls; nothing changes while nothing happens', () => {
  const options = (now: number, busy: { startAt: number; endAt: number }[] = []) => ({
    places: placesOf(town()),
    busyForActor: () => busy,
    now,
  })
  const invited = addInvitation(town(), {
    id: 'i',
    key: 'i',
    actorId: 'lin',
    sender: 'lin',
    placeId: 'cafe',
    now: NOON,
  })
  const accepted = respondInvitation(invited, {
    id: 'i',
    responder: 'user',
    accept: true,
    places: placesOf(town()),
    now: NOON,
  })
  const there = advanceInvitations(accepted, options(at(12, 20)))
  expect(there.positions.lin).toMatchObject({ placeId: 'cafe', until: at(13, 15) })
  expect(advanceInvitations(there, options(at(12, 30)))).toBe(there)

  const called = advanceInvitations(there, options(at(12, 30), [{ startAt: at(13), endAt: at(18) }]))
  expect([called.invitations[0]?.endsAt, called.positions.lin?.until]).toEqual([at(13), at(13)])
  const late = advanceInvitations(there, options(at(12, 30), [{ startAt: at(12, 25), endAt: at(18) }]))
  expect(late.invitations[0]?.status).toBe('finished')
  const missed = advanceInvitations(accepted, options(at(20)))
  expect([missed.invitations[0]?.status, missed.visits]).toEqual(['missed', []])
})

test('free hours ahead get a place in the town, once; what others count on stays', () => {
  const meal = { activityType: 'meal' } as const
  const timeline = day(
    entry('past', at(8), at(9)),
    entry('breakfast', at(32.5), at(33), meal),
    entry('lunch', at(36), at(37), meal),
    entry('work', at(37), at(42), { activityType: 'work' }),
    entry('date', at(42), at(43), { isUserPresent: true }),
    entry('free', at(43), at(45)),
  )
  const placed = planCityLife(timeline, lin, town(), [lin], NOON)
  const cityOnes = placed.entries.filter(({ cityLifeVersion }) => cityLifeVersion).map(({ id }) => id)
  expect(cityOnes).toEqual(['breakfast', 'lunch', 'free'])
  expect(placed.entries[1]).toMatchObject({ title: '去早餐铺吃早餐', location: '早餐铺', source: 'identity_generated' })
  expect(planCityLife(placed, lin, town(), [lin], NOON)).toBe(placed)

  const plan = {
    actorId: 'lin',
    startAt: at(43),
    endAt: at(45),
    placeId: 'wheel',
    title: '坐摩天轮',
    description: '看夜景',
  }
  const planned = planCityLife(placed, lin, town({ lifePlans: [plan] }), [lin], NOON)
  expect(planned.entries[5]).toMatchObject({ title: '坐摩天轮', location: '摩天轮', source: 'ios_city_planned' })
  const locked = town({ lifePlans: [{ ...plan, placeId: 'hotel' }] })
  expect(planCityLife(placed, lin, locked, [lin], NOON)).toBe(placed)
  const rewrite = (entryId: string) =>
    applyLifePlan({ timelines: [placed] } as never, 'lin', { ...plan, entryId }, placesOf(town()), NOON)
  expect(() => rewrite('work')).toThrow('只能调整未来的自由活动或用餐')
  expect(() => rewrite('gone')).toThrow('这段未来日程不存在')
})

test('nothing comes twice in a free day, which is the same whenever it is planned', () => {
  const free = day(...Array.from({ length: 10 }, (_, hour) => entry(`free ${hour}`, at(12 + hour), at(13 + hour))))
  const titles = (now: number) => planCityLife(free, lin, town(), [lin], now).entries.map(({ title }) => title)
  expect(new Set(titles(NOON)).size).toBe(10)
  expect(titles(at(15))).toEqual([...Array(3).fill('自己的时间'), ...titles(NOON).slice(3)])
})

test.each([
  ['家里', 'home:lin'],
  ['花艺工作室', 'office'],
  ['街角的咖啡馆', 'cafe'],
  ['猫咖', 'catcafe'],
  ['线上', undefined],
  ['咖啡厅或公园', undefined],
  ['酒店', undefined],
])('a role whose day has it at %s is found at %s', (location, placeId) => {
  const place = (state: CityState, now = NOON) =>
    placeCharactersByLife(state, {
      roles: [lin],
      timelines: [day(entry('now', at(11), at(13), { location }))],
      isAway: () => false,
      now,
    })
  const placed = place(town())
  expect(placed.positions.lin?.placeId).toBe(placeId)
  expect(place(placed)).toBe(placed)

  const told = recordVisit(town(), { actor: 'lin', placeId: 'park', at: at(11), key: 'k', source: 'conversation' })
  expect(place(told)).toBe(told)
})

test.each([
  ['医院', 'hospital'],
  ['人民医院', 'office'],
  ['酒店', 'office'],
])('a role that works at %s is at work at %s', (workLocation, placeId) => {
  const role = { ...lin, character: { ...lin.character, worldProfile: normalizeWorldProfile({ workLocation }) } }
  const state = placeCharactersByLife(town(), {
    roles: [role],
    timelines: [day(entry('now', at(11), at(13), { activityType: 'work', location: workLocation }))],
    isAway: () => false,
    now: NOON,
  })
  expect(state.positions.lin?.placeId).toBe(placeId)
})
