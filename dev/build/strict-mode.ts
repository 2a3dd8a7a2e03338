import type { Plugin } from 'vite'

/**
 * Modules are strict, but the scripts made of them for old web views are not: there a write to a frozen
 * message would be dropped without a word. The polyfills choose their mode themselves.
 */
export const strictMode = (): Plugin => ({
  name: 'strict-mode',
  apply: 'build',
  enforce: 'post',
  generateBundle(_options, bundle) {
    for (const file of Object.values(bundle)) {
      if (file.type === 'chunk' && !file.fileName.includes('polyfills')) file.code = `"use strict";${file.code}`
    }
  },
})
