import { expect, test } from 'vitest'
import { chooseStore } from './local-store'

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

test('what a full storage holds stays in reach, and can make room', () => {
  const texts = { vemo_theme: 'dusk', vemo_home_bg_ear: 'data:…' }
  const store = chooseStore(() => storageWith(texts))
  expect(store.getItem('vemo_theme')).toBe('dusk')
  store.removeItem('vemo_home_bg_ear')
  expect(texts).toEqual({ vemo_theme: 'dusk' })
})
