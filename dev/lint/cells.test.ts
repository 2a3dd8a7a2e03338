import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

test('the home has every cell that a feature opens', () => {
  const home = readFileSync('src/shell/screens/home/home.html', 'utf8')
  const lists = readdirSync('src', { recursive: true, encoding: 'utf8' }).filter((file) => file.endsWith('-screens.ts'))
  const cells = lists.flatMap((file) => readFileSync(`src/${file}`, 'utf8').match(/(?<=')home-[a-z-]+(?=': )/g) ?? [])
  expect(cells.length).toBeGreaterThan(20)
  expect(cells.filter((id) => !home.includes(`id="${id}"`))).toEqual([])
})
