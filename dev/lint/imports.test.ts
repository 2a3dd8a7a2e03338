import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { expect, test } from 'vitest'

interface Border {
  files: RegExp
  /** Paths under `src/`; "own" stands for the feature's own folder. */
  may: RegExp[]
  because: string
}

const SHARED = /^(?![^/]+\/screens\/).*(\/types|-rules)$/
const PLATFORM = /^platform\/(?!page\/)/

/** Who may import whom. The first line that fits a file counts; whom none fits may import everything. */
const BORDERS: Border[] = [
  { files: /^(app\/|main$)/, may: [/./], because: '' },
  { files: SHARED, may: [SHARED], because: 'Types and rules import only one another.' },
  { files: /^platform\//, may: [/^platform\//], because: 'The platform knows nothing of the app.' },
  { files: /^ui\//, may: [/^ui\//, PLATFORM, SHARED], because: 'ui/ serves every screen and knows none.' },
  {
    files: /^[^/]+\/screens\//,
    may: [/^own\/screens\//, /^ui\//, PLATFORM, SHARED],
    because: 'A screen reaches data through MorvikAgent, and other screens through ui/pages.',
  },
  {
    files: /^runtime\/(runtime|joins)$/,
    may: [/^(?!app\/|ui\/|[^/]+\/screens\/)/],
    because: 'The runtime half knows no page.',
  },
  {
    files: /./,
    may: [/^own\/(?!screens\/)/, /^runtime\//, PLATFORM, SHARED],
    because: "Another feature's service comes through rt; only its types and rules may be imported.",
  },
]

const importsOf = (file: string): string[] => {
  const text = readFileSync(join('src', `${file}.ts`), 'utf8')
  const found = text.matchAll(/(?:\bfrom|\bimport|\bimport\()\s*'([#.][^']*)'/g)
  return Array.from(found, ([, path]) =>
    path!.startsWith('#') ? relative('src', path!.slice(1)) : join(dirname(file), path!),
  ).filter((path) => !/\.(css|html|js|svg)/.test(path))
}

test('the parts of the app import only what they may', () => {
  const files = readdirSync('src', { recursive: true, encoding: 'utf8' })
    .filter((file) => /^(?!.*\.test\.ts).*\.ts$/.test(file))
    .map((file) => file.slice(0, -3))
  const trespasses = files.flatMap((file) => {
    const { may, because } = BORDERS.find(({ files: fits }) => fits.test(file))!
    const own = file.slice(0, file.indexOf('/') + 1)
    const isAllowed = (path: string) =>
      may.some((one) => one.test(path) || (path.startsWith(own) && one.test(path.replace(own, 'own/'))))
    return importsOf(file).flatMap((path) => (isAllowed(path) ? [] : [`${file}.ts imports ${path}. ${because}`]))
  })
  expect(files.length).toBeGreaterThan(500)
  expect(trespasses).toEqual([])
})
