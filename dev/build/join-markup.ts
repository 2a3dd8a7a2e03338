import { readFileSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import type { Plugin } from 'vite'

const JOIN = /^([ \t]*)<!-- join (\S+) -->$/gm

/**
 * Puts the files of the screens into the page: `<!-- join src/feature/screens/name.html -->`.
 * A script (`.js`) joins as a classic one, in its place.
 */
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
          const text = readFileSync(file, 'utf8').trimEnd()
          return (path.endsWith('.js') ? `<script>\n${text}\n</script>` : text).replace(/^(?=.)/gm, indent)
        }),
    },
    configureServer: (server) => {
      server.watcher.on('change', (file) => {
        if (joined.has(file)) server.ws.send({ type: 'full-reload' })
      })
    },
  }
}
