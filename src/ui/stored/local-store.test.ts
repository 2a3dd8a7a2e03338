import { expect, test, vi } from 'vitest'
import { chooseStore, createStore } from './local-store'

/** It takes nothing more. */
const storageWith = (texts: Record<string, string>) => ({
  getItem: (key: string) => texts[key] ?? null,
  removeItem: (key: string) => void delete texts[key],
  setItem: () => {
    throw new Error('QuotaExceededError')
  },
  length: Object.keys(texts).length,
})

test('without a storage that can be written, texts last until the page reloads', () => {
  const store = chooseStore(() => storageWith({}))
  expect(store.getItem('vemo_theme')).toBeNull()
  store.setItem('vemo_theme', 'dusk')
  expect(store.getItem('vemo_theme')).toBe('dusk')
  store.removeItem('vemo_theme')
  expect(store.getItem('vemo_theme')).toBeNull()
})

test('what a full storage holds stays in reach and can make room; what it refuses lasts until the page reloads', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const texts = { vemo_theme: 'dusk', vemo_home_bg_ear: 'data:…' }
  const { localStore, storeIfRoom } = createStore(chooseStore(() => storageWith(texts)))
  expect(localStore.getItem('vemo_theme')).toBe('dusk')
  localStore.removeItem('vemo_home_bg_ear')
  storeIfRoom('vemo_unread_reads', '{}')
  expect(localStore.getItem('vemo_unread_reads')).toBe('{}')
  expect(texts).toEqual({ vemo_theme: 'dusk' })
})
