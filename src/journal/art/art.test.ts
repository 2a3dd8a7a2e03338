import { describe, expect, test } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import type { Note } from '#src/runtime/types'
import { readingOrder } from '../book/reading-rules'
import type { JournalArt, JournalSticker } from '../types'
import { mergeJournalArt } from './merge-rules'
import {
  besideOthers,
  boundedPlacement,
  emptyJournalArt,
  journalStickerTargetKey,
  MOST_STICKERS,
  normalizeStickerPlacement,
} from './sticker-rules'
import { keysOnPage, putBack } from './surface-rules'

const sticker = (id: string, more: Partial<JournalSticker> = {}): JournalSticker => ({
  id,
  type: 'bow',
  ...normalizeStickerPlacement({}),
  ...more,
})
const artWith = (pages: JournalArt['pages'], more: Partial<JournalArt> = {}) => ({
  ...emptyJournalArt(),
  pages,
  ...more,
})

describe('two writers', () => {
  test('a move and a removal keep what the role added or changed meanwhile', () => {
    const base = artWith({ 'cover:shared': [sticker('a'), sticker('b')] })
    const incoming = artWith({ 'cover:shared': [sticker('b', { x: 5 }), sticker('d')] }, { style: 'decorated' })
    const current = artWith(
      {
        'cover:shared': [sticker('a', { y: 1 }), sticker('b', { size: 60 }), sticker('c')],
        'cover:phone': [sticker('e')],
      },
      { assets: [{ id: 'photo', src: 'data:' }] },
    )
    expect(mergeJournalArt(base, incoming, current)).toEqual({
      style: 'decorated',
      assets: current.assets,
      pages: {
        'cover:shared': [sticker('b', { x: 5, size: 60 }), sticker('c'), sticker('d')],
        'cover:phone': [sticker('e')],
      },
    })
    expect(mergeJournalArt(base, base, artWith({}, { style: 'decorated' })).style).toBe('decorated')
  })
})

describe('targets', () => {
  const notes = [
    { id: 'own', kind: 'diary', characterId: 'r1' },
    { id: 'foreign', kind: 'diary', characterId: 'r2' },
    { id: 'memo', kind: 'note', characterId: 'r1' },
  ] as Note[]
  const keyOf = (target: object) =>
    journalStickerTargetKey(target, { notes, phoneDiary: [{ id: 'p' }], characterId: 'r1' })

  test.each([
    [{ entryId: 'own' }, 'shared:own:0'],
    [{ target: 'phone', entryId: 'p', page: 100 }, 'phone:p:100'],
    [{ target: 'cover', book: 'other' }, 'cover:shared'],
    [{ target: 'calendar', date: '2024-02-29' }, 'calendar:2024-02-29'],
  ])('%j', (target, key) => expect(keyOf(target)).toBe(key))

  test.each([
    ...['2023-02-29', '2024-2-9', '2024-13-01'].map((date): [object, string] => [
      { target: 'calendar', date },
      '有效日历日期',
    ]),
    [{ target: 'wall' }, '不支持这个手账位置'],
    [{ entryId: 'foreign' }, '找不到本角色的这篇日记'],
    [{ entryId: 'memo' }, '找不到本角色的这篇日记'],
    [{ entryId: 'own', page: 101 }, '页码不正确'],
    [{ entryId: 'own', page: 1.5 }, '页码不正确'],
  ])('%j is refused', (target, words) => expect(() => keyOf(target)).toThrow(words))

  test('a placement takes defaults and stays on the paper', () => {
    expect(normalizeStickerPlacement({ x: 'left', y: 400, size: 0, frame: 'star' })).toEqual({
      x: 70,
      y: 100,
      size: 8,
      rotation: -7,
      frame: 'cut',
    })
  })
})

test('what lay on pages that an entry no longer has lies on its last one, and keeps its place', () => {
  const pages = Object.fromEntries(
    ['shared:a:1', 'shared:a:10', 'shared:a:2', 'shared:ab:3', 'phone:a:3'].map((key) => [key, [sticker(key)]]),
  )
  const orderOf = (parts: number) =>
    readingOrder(
      [
        { id: 'a', content: '', createdAt: 1 },
        { id: 'ab', content: '', createdAt: 2 },
      ],
      () => Array(parts).fill(''),
    )
  const keysOn = (parts: number, index: number) => keysOnPage('shared', orderOf(parts), index, pages)
  expect(keysOn(2, 0)).toEqual(['shared:a:0'])
  expect(keysOn(3, 2)).toEqual(['shared:a:2', 'shared:a:10'])
  const keys = keysOn(1, 0)
  expect(keys).toEqual(['shared:a:0', 'shared:a:1', 'shared:a:2', 'shared:a:10'])

  const [first, , last] = keys.flatMap((key) => pages[key] ?? [])
  const moved = putBack(pages, keys, [{ ...first!, x: 5 }, last!, sticker('new')])
  expect(moved).toEqual({
    ...pages,
    'shared:a:0': [sticker('new')],
    'shared:a:1': [sticker('shared:a:1', { x: 5 })],
    'shared:a:2': [],
  })
})

test('as many stickers as a page takes come to lie beside one another, on the paper', () => {
  const page: JournalSticker[] = []
  for (let at = 0; at < MOST_STICKERS; at++) page.push(besideOthers(sticker(`${at}`, { x: 50, y: 55 }), page))
  expect(page.slice(0, 2)).toMatchObject([
    { x: 50, y: 55 },
    { x: 62, y: 63 },
  ])
  const isApart = (one: JournalSticker, other: JournalSticker) =>
    one === other || Math.abs(one.x - other.x) >= 12 || Math.abs(one.y - other.y) >= 8
  expect(page.every((one) => page.every((other) => isApart(one, other)))).toBe(true)
  for (const one of page) expect(one).toMatchObject(boundedPlacement(one))
})

test('the record outlives a refused change, and goes with its role', async () => {
  const { rt, phone } = createTestRuntime({ platform: 'android' })
  await phone.finish(rt.records.load())
  const { activeProfileId: owner } = await phone.finish(rt.roles.createProfile({}))
  const { readJournalArt, updateJournalArt } = rt.journalArt
  expect(await readJournalArt(owner)).toBeUndefined()
  const written = await updateJournalArt(owner, (art) => ({ ...art, style: 'decorated' }))
  const refused = updateJournalArt(owner, (art) => {
    art.style = 'plain'
    throw new Error('满了')
  })
  await expect(refused).rejects.toThrow('满了')
  expect(await readJournalArt(owner)).toEqual(written)
  await phone.finish(rt.roles.deleteProfile(owner))
  expect(await readJournalArt(owner)).toBeUndefined()
})
