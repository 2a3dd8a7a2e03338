/*
 * Checks the star map's rules on small made-up skies: how shared tags become lines, a legend and
 * sizes, how stars are laid out, and where titles fit. Cards differ just in what `card` takes as
 * arguments, so their expectations follow from ids, dates and tags, while those for titles follow
 * from positions.
 */
import { expect, test } from 'vitest'
import type { StarMapCard } from '../types'
import { constellationLines, layoutStarMap, legendOf, SKY, starSizes } from './sky-rules'
import { placeTitles } from './title-rules'

const card = (id: string, cardDate: string, tags: string[] = [], body = ''): StarMapCard => ({
  id,
  cardDate,
  tags,
  body,
  title: `第${id}颗`,
  characterId: 'lin',
  source: 'user',
  createdAt: 1,
  updatedAt: 1,
})

test('stars with a tag in common are joined in the order of their days, two of them once', () => {
  const cards = [
    card('c', '2026-03-01', ['海', '猫']),
    card('a', '2026-01-01', ['海', '猫']),
    card('b', '2026-02-01', ['海', '海']),
    card('d', '2026-01-01', ['雨']),
  ]
  // By day, 海 joins a, b and c in a row, and 猫 adds a to c. The 海 that b holds twice does not join
  // b to itself.
  expect(constellationLines(cards)).toEqual([
    ['a', 'b'],
    ['b', 'c'],
    ['a', 'c'],
  ])
  // 雨 is on a single card and is left out, and the doubled 海 of b counts once.
  expect(legendOf(cards)).toEqual([
    { tag: '海', count: 3 },
    { tag: '猫', count: 2 },
  ])
  expect([...starSizes(cards).values()]).toEqual(['big', 'big', 'big', 'small'])
  expect(layoutStarMap(cards, 'lin').map(({ id }) => id)).toEqual(['a', 'd', 'b', 'c'])
})

test('a star keeps its place while the map stays the same, and none leaves the sky', () => {
  const cards = Array.from({ length: 200 }, (_, at) => card(String(at), '2026-01-01'))
  const places = layoutStarMap(cards, 'lin')
  // All 200 cards share a day, so an equal result after reversing shows that the order of the
  // input plays no part.
  expect(layoutStarMap([...cards].reverse(), 'lin')).toEqual(places)
  for (const { x, y } of places) {
    expect(x > 0 && x < SKY.width && y > 0 && y < SKY.height).toBe(true)
  }
})

test('a title stands beside its star, or not at all where another one is', () => {
  const star = (id: string, x: number, y: number) => ({ id, title: '四个汉字', x, y, size: 30 })
  const stars = [star('free', 100, 100), star('edge', 290, 200), star('near', 104, 102), star('corner', 4, 4)]
  const places = placeTitles(stars, stars, { width: 320, height: 340 }, 12)
  expect(places.get('free')).toMatchObject({ x: 118 })
  // On the right the title would start at 308 and run past the edge at 320, so it goes left: 18
  // for half the star and a gap, 50 for the title.
  expect(places.get('edge')).toMatchObject({ x: 290 - 18 - 50 })
  expect(places.get('near')!.x).toBeLessThan(104)
  const crowd = Array.from({ length: 400 }, (_, at) => star(String(at), (at % 20) * 16, Math.floor(at / 20) * 17))
  expect(placeTitles(crowd, crowd, { width: 320, height: 340 }, 12).size).toBe(0)
})
