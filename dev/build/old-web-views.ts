import { type Options, parse } from 'acorn'
import type { Plugin } from 'vite'

const check = (name: string, code: string, ecmaVersion: Options['ecmaVersion']): void => {
  try {
    parse(code, { ecmaVersion })
  } catch (error) {
    const { pos = 0, message } = error as SyntaxError & { pos?: number }
    const place = code.slice(Math.max(0, pos - 60), pos + 60)
    throw new Error(`Old web views cannot read ${name}: ${message}\n${place}`)
  }
}

/**
 * Fails the build when an old web view could not read its scripts: ES2017 for the files,
 * ES5 for what stands in the page itself, which must still tell why nothing else runs.
 */
export const readableByOldWebViews = (): Plugin => ({
  name: 'readable-by-old-web-views',
  apply: 'build',
  enforce: 'post',
  writeBundle: (_options, bundle) => {
    for (const file of Object.values(bundle)) {
      if (file.type === 'chunk') check(file.fileName, file.code, 2017)
      else if (file.fileName.endsWith('.js')) check(file.fileName, String(file.source), 2017)
      else if (file.fileName.endsWith('.html')) {
        for (const [, script = ''] of String(file.source).matchAll(/<script[^>]*>([\s\S]*?)<\/script>/g)) {
          check(file.fileName, script, 5)
        }
      }
    }
  },
})
