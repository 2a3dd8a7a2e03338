import { checkSources } from './quick-checks'
import { run } from './run'

checkSources()
if (!run('vitest run --project unit')) process.exit(1)
