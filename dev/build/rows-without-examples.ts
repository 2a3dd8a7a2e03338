import type { Plugin } from 'vite'

const RULES = /\/src\/relations\/(?:minor|own)-[a-z-]+-rules\.ts$/
/** `[sign, 'example', 'why'],` in a line of its own, or behind the name of the row. */
const EXAMPLE_AND_WHY = /, ('|")(?:(?!\1)[^\\\n]|\\.)*\1, ('|")(?:(?!\2)[^\\\n]|\\.)*\2\],$/gm

/** The rows that recognise a minor keep their examples beside them, for readers and tests. Phones load only the signs. */
export const rowsWithoutExamples = (): Plugin => ({
  name: 'rows-without-examples',
  apply: 'build',
  enforce: 'pre',
  transform: (code, id) => (RULES.test(id) ? { code: code.replace(EXAMPLE_AND_WHY, '],'), map: null } : undefined),
})
