import { describe, expect, it } from 'vitest'
import { addWidget, defaultLayout, setWidgetMedia } from '../layout-rules'
import type { EarWidgetLayout } from '../types'
import {
  collectReferencedAssets,
  loadLayout,
  localUserId,
  pushLayoutHistory,
  readLayoutHistory,
  restoreLayoutHistory,
  saveDraft,
  saveLayout,
  type WidgetStorage,
  widgetStorageKey,
} from './layout-storage'

const scope = { userId: 'u_1', themeId: 'chatblue' }
const KEY = widgetStorageKey('layout', scope)
const HISTORY = widgetStorageKey('history', scope)

/** A storage that refuses to write the keys of `full`. */
const createStorage = (texts: Record<string, string> = {}, full = /^$/) => {
  const storage = {
    texts,
    full,
    getItem: (key: string) => texts[key] ?? null,
    setItem(key: string, text: string) {
      if (storage.full.test(key)) throw new DOMException('full', 'QuotaExceededError')
      texts[key] = text
    },
    removeItem: (key: string) => void delete texts[key],
    key: (at: number) => Object.keys(texts)[at] ?? null,
    get length() {
      return Object.keys(texts).length
    },
  }
  return storage satisfies WidgetStorage
}

const layoutOf = (source: EarWidgetLayout['source'], ...kinds: ('mood' | 'diary')[]): EarWidgetLayout => ({
  ...defaultLayout(scope, 1),
  source,
  items: kinds.map((type) => ({ id: type, type, size: 's', bind: {}, media: null, style: {} })),
})

describe('loading', () => {
  it('starts with the defaults, and keeps them', () => {
    const storage = createStorage()
    expect(loadLayout(storage, scope, 5)).toMatchObject({ created: true, problems: [], config: { updatedAt: 5 } })
    expect(loadLayout(storage, scope, 9)).toMatchObject({ created: false, config: { updatedAt: 5 } })
  })

  it('renews old defaults, never what somebody made', () => {
    const storage = createStorage({ [KEY]: JSON.stringify({ ...layoutOf('default', 'mood'), defaultsVersion: 1 }) })
    expect(loadLayout(storage, scope)).toMatchObject({ upgraded: true, config: { items: { length: 3 } } })
    saveLayout(storage, { ...layoutOf('user', 'mood'), defaultsVersion: 1 }, scope)
    expect(loadLayout(storage, scope).config.items).toHaveLength(1)
  })

  it('keeps a text that makes no sense aside, and where it cannot, in its place', () => {
    const storage = createStorage({ [KEY]: '{"items":' })
    expect(loadLayout(storage, scope)).toMatchObject({ created: true, problems: ['replaced-unreadable'] })
    expect(storage.texts[`${KEY}:corrupt`]).toBe('{"items":')

    const full = createStorage({ [KEY]: 'torn' }, /corrupt/)
    expect(loadLayout(full, scope)).toMatchObject({ untouchable: true, config: { items: { length: 3 } } })
    expect(full.texts).toEqual({ [KEY]: 'torn' })
  })
})

describe('the history', () => {
  const kindsIn = (storage: WidgetStorage) => loadLayout(storage, scope).config.items.map(({ type }) => type)

  it('swaps, so that twice is as before', () => {
    const storage = createStorage()
    expect(restoreLayoutHistory(storage, scope)).toBeNull()
    saveLayout(storage, layoutOf('ai', 'mood'), scope)
    pushLayoutHistory(storage, layoutOf('user', 'diary'), scope)
    expect(restoreLayoutHistory(storage, scope)).toMatchObject({ source: 'user' })
    expect(kindsIn(storage)).toEqual(['diary'])
    restoreLayoutHistory(storage, scope)
    expect(kindsIn(storage)).toEqual(['mood'])
    for (let more = 0; more < 12; more++) pushLayoutHistory(storage, layoutOf('user'), scope)
    expect(readLayoutHistory(storage, scope)).toHaveLength(10)
  })

  it('changes nothing without room for the way back', () => {
    const storage = createStorage()
    saveLayout(storage, layoutOf('ai', 'mood'), scope, 7)
    pushLayoutHistory(storage, layoutOf('user', 'diary'), scope)
    const before = { ...storage.texts }
    storage.full = /history/
    expect(restoreLayoutHistory(storage, scope)).toBeNull()
    expect(storage.texts).toEqual(before)
  })
})

it('finds the pictures that any layout names', () => {
  const withPicture = (assetId: string, themeId = 'chatblue') => {
    const { config } = addWidget({ ...layoutOf('user'), themeId }, 'photo', 's', 'p')
    return setWidgetMedia(config, 'p', { assetId, crop: { x: 0.5, y: 0.5, zoom: 1 } })
  }
  const storage = createStorage({
    [`${KEY}:corrupt`]: JSON.stringify(withPicture('aside')),
    [HISTORY]: JSON.stringify([withPicture('old'), null, { items: 'none' }]),
    [widgetStorageKey('layout', { ...scope, themeId: 'minimal' })]: JSON.stringify(withPicture('other', 'minimal')),
    vemo_else: '{"items":[{"media":{"assetId":"not mine"}}]}',
  })
  saveDraft(storage, withPicture('draft'), scope)
  expect([...collectReferencedAssets(storage)!].sort()).toEqual(['aside', 'draft', 'old', 'other'])
  storage.getItem = () => {
    throw new Error('refused')
  }
  expect(collectReferencedAssets(storage)).toBeNull()
})

it('knows its keys and its user', () => {
  expect(() => widgetStorageKey('layouts', scope)).toThrow('unknown key kind: layouts')
  expect(() => widgetStorageKey('draft', { ...scope, userId: 'a'.repeat(65) })).toThrow('invalid userId')
  expect(() => widgetStorageKey('draft', { ...scope, themeId: 'Dusk' })).toThrow('invalid themeId')
  const storage = createStorage({ vemo_local_user_id_v1: 'not one!' })
  const id = localUserId(storage)
  expect(id).toMatch(/^u_/)
  expect(localUserId(storage)).toBe(id)
  expect(localUserId(createStorage({}, /./))).toBe('u_local')
})
