import { run } from './run'

/** Types and lint, the first failure ending the command. */
export const checkSources = () => {
  for (const step of [
    'tsc -p tsconfig.runtime.json',
    'tsc -p tsconfig.json',
    'tsc -p tsconfig.dev.json',
    'biome check --error-on-warnings',
  ])
    if (!run(step)) process.exit(1)
}
