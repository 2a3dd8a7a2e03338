import { describe, expect, it } from 'vitest'
import { lookOf } from '../history-rules'
import { addWidget, defaultLayout, setWidgetMedia } from '../layout-rules'
import type { EarWidgetLayout } from '../types'
import {
  collectReferencedAssets,
  loadLayout,
  localUserId,
  readLayoutHistory,
  replaceLayout,
  restoreLayout,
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

describe('going back', () => {
  const nameOf = ({ items }: EarWidgetLayout) => items.map(({ id }) => id).join()
  const shown = (storage: WidgetStorage) => nameOf(loadLayout(storage, scope).config)
  /** A home that has been laid out so many times, each time otherwise. */
  const homeWith = (...names: string[]) => {
    const storage = createStorage()
    saveLayout(storage, named(names[0]!), scope)
    for (const name of names.slice(1)) replaceLayout(storage, named(name), scope)
    return storage
  }
  const named = (name: string): EarWidgetLayout => {
    const { config } = addWidget(layoutOf('user'), 'photo', 's', name)
    return setWidgetMedia(config, name, { assetId: name, crop: { x: 0.5, y: 0.5, zoom: 1 } })
  }
  const goBack = (storage: WidgetStorage, times: number) =>
    Array.from({ length: times }, () => nameOf(restoreLayout(storage, scope)!))

  it('swaps at first, and then finds every layout that there was', () => {
    expect(restoreLayout(homeWith('own'), scope)).toBeNull()
    const storage = homeWith('oldest', 'own', 'first', 'second')
    expect(goBack(storage, 6)).toEqual(['first', 'second', 'own', 'oldest', 'first', 'second'])
    // A change on the way makes none of them unreachable.
    expect(goBack(storage, 1)).toEqual(['own'])
    replaceLayout(storage, named('new'), scope)
    expect(goBack(storage, 5).sort()).toEqual(['first', 'new', 'oldest', 'own', 'second'])
  })

  it('leads to one that is asked for, and from there to what was left', () => {
    const storage = homeWith('own', 'role', 'edit', 'edit2')
    const look = lookOf(named('own'))
    expect(nameOf(restoreLayout(storage, scope, look)!)).toBe('own')
    expect(restoreLayout(storage, scope, look)).toBeNull()
    expect(restoreLayout(storage, scope, 'unknown')).toBeNull()
    expect(goBack(storage, 3)).toEqual(['edit2', 'edit', 'role'])
  })

  it('is not led astray by layouts that are alike', () => {
    const storage = homeWith('own')
    const copies = Array.from({ length: 9 }, (_, at) => ({ ...named('role'), updatedAt: at }))
    storage.texts[HISTORY] = JSON.stringify([...copies, named('own')])
    saveLayout(storage, named('role'), scope)
    expect(goBack(storage, 1)).toEqual(['own'])

    const again = homeWith('own', 'role', 'other', 'own')
    expect(goBack(again, 3)).toEqual(['other', 'own', 'role'])
  })

  it('keeps the ten last ones, and loses none by going back', () => {
    const names = Array.from({ length: 13 }, (_, at) => `h${at}`)
    const storage = homeWith(...names)
    expect(goBack(storage, 11).sort()).toEqual(names.slice(2).sort())
    replaceLayout(storage, named('new'), scope)
    expect(readLayoutHistory(storage, scope)).toHaveLength(10)
  })

  it('brings old defaults back as they were', () => {
    const storage = homeWith('role')
    storage.texts[HISTORY] = JSON.stringify([{ ...layoutOf('default', 'mood'), defaultsVersion: 1 }])
    expect(goBack(storage, 1)).toEqual(['mood'])
    expect(shown(storage)).toBe('mood')
  })

  it('changes nothing without room for the way back', () => {
    const storage = homeWith('own', 'role')
    const before = { ...storage.texts }
    for (const full of [/history/, /layout/]) {
      storage.full = full
      expect(restoreLayout(storage, scope)).toBeNull()
      expect(replaceLayout(storage, { ...named('new'), source: 'ai' }, scope)).toBe(false)
      expect(shown(storage)).toBe('role')
    }
    storage.full = /^$/
    expect(goBack(storage, 1)).toEqual(['own'])
    expect(Object.keys(storage.texts)).toEqual(Object.keys(before))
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
