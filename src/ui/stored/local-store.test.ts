import { expect, test } from 'vitest'
import { chooseStore } from './local-store'

test('without a storage that can be written, texts last until the page reloads', () => {
  const full = {
    getItem: () => null,
    removeItem: () => {},
    setItem: () => {
      throw new Error('QuotaExceededError')
    },
  }
  const store = chooseStore(() => full)
  expect(store.getItem('vemo_theme')).toBeNull()
  store.setItem('vemo_theme', 'dusk')
  expect(store.getItem('vemo_theme')).toBe('dusk')
  store.removeItem('vemo_theme')
  expect(store.getItem('vemo_theme')).toBeNull()
})
