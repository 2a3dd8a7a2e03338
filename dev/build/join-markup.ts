import { readFileSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import type { Plugin } from 'vite'

const JOIN = /^([ \t]*)<!-- join (\S+) -->$/gm

/** Puts the markup of every screen into the page: `<!-- join src/feature/screens/name.html -->`. */
export const joinMarkup = (): Plugin => {
  const joined = new Set<string>()
  return {
    name: 'join-markup',
    transformIndexHtml: {
      order: 'pre',
      handler: (page, { filename }) =>
        page.replace(JOIN, (_line, indent: string, path: string) => {
          const file = resolve(dirname(filename), path)
          joined.add(file)
          return readFileSync(file, 'utf8')
            .trimEnd()
            .replace(/^(?=.)/gm, indent)
        }),
    },
    configureServer: (server) => {
      server.watcher.on('change', (file) => {
        if (joined.has(file)) server.ws.send({ type: 'full-reload' })
      })
    },
  }
}
