import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

/** Like `.list > :nth-child(2)` and `.lead + :last-child`. */
const NAMELESS = /(?:^|[\s>])\*?(?::[\w-]+)*:nth-|[+~] \*?:/

// Browsers try such a selector on every element. Adding one message then restyles thousands of them.
test('a selector that counts siblings names its element', () => {
  const sheets = readdirSync('src', { recursive: true, encoding: 'utf8' }).filter((name) => name.endsWith('.css'))
  const selectors = sheets.flatMap((name) => readFileSync(`src/${name}`, 'utf8').match(/^.*[{,]$/gm) ?? [])
  expect(selectors.filter((selector) => NAMELESS.test(selector))).toEqual([])
})
