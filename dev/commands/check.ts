import { checkSources } from './quick-checks'
import { run } from './run'

// `npm run check -- wallet` runs only the tests with this word in their path, and those that hold the borders.
const words = process.argv.slice(3).map((word) => JSON.stringify(word))

checkSources()
for (const part of words.length ? ['dev/lint', words.join(' ')] : ['']) {
  if (!run(`vitest run --project unit ${part}`)) process.exit(1)
}
