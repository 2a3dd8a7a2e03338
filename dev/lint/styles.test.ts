import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'

/** What screens build on: they may add to it. */
const SHARED = /^(ui|town\/screens\/look)\//

/** The classes that the sheet dresses wherever they stand. */
const classesOf = (file: string): string[] => {
  const css = readFileSync(join('src', file), 'utf8').replace(/\/\*.*?\*\//gs, '')
  const alone = css.matchAll(/(?:^|[,{}])\s*\.([a-z][\w-]*)(?:::?[a-z-]+(?:\([^)]*\))?)*(?=\s*[,{])/g)
  return [...new Set(Array.from(alone, ([, name]) => name!))]
}

/** A style sheet stays once its screen was opened. From then on it would dress the other screen too. */
test('no class is dressed by the style sheets of two screens', () => {
  const sheets = readdirSync('src', { recursive: true, encoding: 'utf8' }).filter(
    (file) => file.endsWith('.css') && !SHARED.test(file),
  )
  const dressedBy = new Map<string, string>()
  const twice = sheets.flatMap((file) =>
    classesOf(file).flatMap((name) => {
      const other = dressedBy.get(name)
      dressedBy.set(name, file)
      return other ? [`.${name}: ${other} and ${file}`] : []
    }),
  )
  expect(dressedBy.size).toBeGreaterThan(500)
  expect(twice).toEqual([])
})
