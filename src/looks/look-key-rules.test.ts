import { expect, test } from 'vitest'
import { themeLookKey } from './look-key-rules'

test('an old look goes to one theme only, as soon as there is room for it', () => {
  const texts = new Map([['vemo_home_bg', 'picture']])
  let full = true
  const storage = {
    getItem: (key: string) => texts.get(key) ?? null,
    setItem(key: string, value: string) {
      if (full && value.length > 1) throw new Error('full')
      texts.set(key, value)
    },
  }
  const lookIn = (theme: string) => texts.get(themeLookKey(storage, 'vemo_home_bg_touch', theme))
  expect(lookIn('sky')).toBeUndefined()
  full = false
  expect([lookIn('dusk'), lookIn('sky')]).toEqual(['picture', undefined])
})
