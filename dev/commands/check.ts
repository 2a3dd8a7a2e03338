import { checkSources } from './quick-checks'
import { run } from './run'

// `npm run check -- wallet` runs only the tests with this word in their path.
const words = process.argv.slice(3).map((word) => JSON.stringify(word))

checkSources()
if (!run(['vitest run --project unit', ...words].join(' '))) process.exit(1)
