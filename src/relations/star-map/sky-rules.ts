import { textHash } from '#src/runtime/basics/text-rules'
import type { StarMapCard } from '../types'
import { hashUnit } from './hash-rules'

/** Where a star stands on a sky of 320 by 340, how bright it is, and when it twinkles. */
export interface StarPosition {
  id: string
  x: number
  y: number
  r: number
  glow: number
}

export const SKY = { width: 320, height: 340 } as const

const PAD = 30
const SWAY = 22
/** Turned on by this angle each time, points on a spiral never line up. */
const GOLDEN_ANGLE = 2.399963229728653

const round = (value: number, digits: number): number => Number(value.toFixed(digits))

const oldestFirst = (cards: StarMapCard[]): StarMapCard[] =>
  [...cards].sort((a, b) => (a.cardDate + a.id < b.cardDate + b.id ? -1 : 1))

/** The same cards always stand at the same places; the oldest is in the middle. */
export const layoutStarMap = (cards: StarMapCard[], seed: string): StarPosition[] =>
  oldestFirst(cards).map(({ id }, at) => {
    const chance = (what: string) => hashUnit(`${seed}:${id}:${what}`)
    const angle = at * GOLDEN_ANGLE + 0.9 * chance('angle')
    const distance = Math.sqrt((at + 0.5) / cards.length)
    const place = (side: number, direction: number, what: string) =>
      round(side / 2 + direction * distance * (side / 2 - PAD) + SWAY * (chance(what) - 0.5), 2)
    return {
      id,
      x: place(SKY.width, Math.cos(angle), 'x'),
      y: place(SKY.height, Math.sin(angle), 'y'),
      r: round(2.4 + 2.6 * chance('r'), 2),
      glow: round(0.35 + 0.65 * chance('glow'), 2),
    }
  })

/** Pairs of cards, by id: those that carry a tag are joined in the order of their days. */
export const constellationLines = (cards: StarMapCard[]): [string, string][] => {
  const last = new Map<string, string>()
  const lines = new Map<string, [string, string]>()
  for (const { id, tags } of oldestFirst(cards)) {
    for (const tag of tags) {
      const before = last.get(tag)
      if (before && before !== id) lines.set(`${before} ${id}`, [before, id])
      last.set(tag, id)
    }
  }
  return [...lines.values()]
}

const countTags = (cards: StarMapCard[]): Map<string, number> => {
  const counts = new Map<string, number>()
  for (const tag of cards.flatMap(({ tags }) => [...new Set(tags)])) counts.set(tag, (counts.get(tag) ?? 0) + 1)
  return counts
}

/** The tags that make constellations, in the order of the cards, at most six. */
export const legendOf = (cards: StarMapCard[]): { tag: string; count: number }[] =>
  [...countTags(cards)]
    .filter(([, count]) => count > 1)
    .slice(0, 6)
    .map(([tag, count]) => ({ tag, count }))

export type StarSize = 'big' | 'mid' | 'small'

const LONG_TEXT = 60

/** What is tied to much else, was written at length or by the role itself shines brighter. */
export const starSizes = (cards: StarMapCard[]): Map<string, StarSize> => {
  const counts = countTags(cards)
  const weightOf = ({ tags, body, source }: StarMapCard) =>
    tags.reduce((sum, tag) => sum + (counts.get(tag) ?? 0), 0) +
    Number(body.length > LONG_TEXT) +
    Number(source === 'tool')
  return new Map(
    cards.map((card) => {
      const weight = weightOf(card)
      return [card.id, weight >= 4 ? 'big' : weight >= 2 ? 'mid' : 'small']
    }),
  )
}

const TINTS = ['#ffe9b0', '#c9b6ff', '#a9d0ff', '#ffb8c9', '#b8f0dc', '#ffd29a'] as const

/** The same tag always has the same tint. */
export const starColor = (tag = ''): string => TINTS[textHash(tag) % TINTS.length]!

export interface Dust {
  x: number
  y: number
  r: number
  opacity: number
}

const chanceFrom = (first: number) => {
  let seed = first
  return () => {
    seed = (seed * 16_807) % 2_147_483_647
    return seed / 2_147_483_647
  }
}

/** The far stars that belong to nobody; always the same. */
export const skyDust = (): Dust[] => {
  const draw = chanceFrom(7)
  return Array.from({ length: 70 }, () => ({
    x: round(draw() * SKY.width, 1),
    y: round(draw() * SKY.height, 1),
    r: round(0.25 + draw() * 0.7, 2),
    opacity: round(0.15 + draw() * 0.5, 2),
  }))
}

/** Points along the band of light, in parts of the sky's sides; three layers, the faintest first. */
export const skyGrain = (): { x: number; y: number }[][] => {
  const draw = chanceFrom(11)
  return [420, 160, 50].map((length) =>
    Array.from({ length }, () => {
      const y = draw() * 1.15 - 0.15
      return { x: 0.88 - 0.76 * y + (draw() + draw() + draw() - 1.5) * 0.42, y }
    }),
  )
}
