import { readFileSync } from 'node:fs'
import { type Options, parse, tokTypes } from 'acorn'
import type { Plugin } from 'vite'

/**
 * What the language got after ES2017, as far as the compiler lets us use it. The plugin's own search for
 * polyfills would also replace `JSON.stringify` on most phones by one that takes four times as long.
 */
export const polyfills = [
  'es.array.at',
  'es.array.flat',
  'es.array.flat-map',
  'es.error.cause',
  'es.global-this',
  'es.object.from-entries',
  'es.object.has-own',
  'es.promise.all-settled',
  'es.promise.any',
  'es.promise.finally',
  'es.string.at-alternative',
  'es.string.match-all',
  'es.string.replace-all',
  'es.string.trim-end',
  'es.string.trim-start',
  'es.symbol.async-iterator',
  'es.symbol.description',
  'es.typed-array.at',
  'web.queue-microtask',
  'web.structured-clone',
]

/**
 * A web view that has the newest of them (Chrome 98, iOS 15.4) has them all, and does not load them. The others do,
 * before anything else runs.
 */
export const polyfillsWhereNeeded = (): Plugin => ({
  name: 'polyfills-where-needed',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler: (page) => {
      const loader = readFileSync('node_modules/systemjs/dist/s.min.js', 'utf8').replace(/\n\/\/# source.*/, '')
      const tag = /<script[^>]* id="vite-legacy-polyfill" src="([^"]+)"><\/script>/
      if (!tag.test(page)) throw new Error('The page loads no polyfills')
      return page.replace(
        tag,
        (_, path) =>
          `<script>${loader}</script>\n    <script>window.structuredClone || document.write('<script src="${path}"><\\/script>')</script>`,
      )
    },
  },
})

const check = (name: string, code: string, ecmaVersion: Options['ecmaVersion']): void => {
  const patterns: string[] = []
  try {
    parse(code, {
      ecmaVersion,
      onToken: ({ type, start, end }) => type === tokTypes.regexp && patterns.push(code.slice(start, end)),
    })
  } catch (error) {
    const { pos = 0, message } = error as SyntaxError & { pos?: number }
    const place = code.slice(Math.max(0, pos - 60), pos + 60)
    throw new Error(`Old web views cannot read ${name}: ${message}\n${place}`)
  }
  // The compiler leaves newer patterns as they are.
  if (ecmaVersion === 2018) for (const pattern of patterns) check(name, pattern, 2017)
}

/**
 * Fails the build when an old web view could not read its scripts: ES2017 for the files, with the spread objects of
 * ES2018, which are slow when they are compiled away; ES5 for what stands in the page itself, which must still tell
 * why nothing else runs.
 */
export const readableByOldWebViews = (): Plugin => ({
  name: 'readable-by-old-web-views',
  apply: 'build',
  enforce: 'post',
  writeBundle: (_options, bundle) => {
    for (const file of Object.values(bundle)) {
      if (file.type === 'chunk') check(file.fileName, file.code, 2018)
      else if (file.fileName.endsWith('.js')) check(file.fileName, String(file.source), 2018)
      else if (file.fileName.endsWith('.html')) {
        for (const [, script = ''] of String(file.source).matchAll(/<script[^>]*>([\s\S]*?)<\/script>/g)) {
          check(file.fileName, script, 5)
        }
      }
    }
  },
})
