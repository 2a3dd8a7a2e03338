import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { iconNames } from './names'

test('every icon has its drawing', () => {
  const drawings = readFileSync(new URL('icons.svg', import.meta.url), 'utf8').matchAll(/<symbol id="i-(\w+)"/g)
  expect([...drawings].map(([, name]) => name)).toEqual([...iconNames])
})
