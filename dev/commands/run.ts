import { spawnSync } from 'node:child_process'
import { delimiter, resolve } from 'node:path'

/** Ends the command with one sentence that says what is missing. */
export const stop = (sentence: string): never => {
  console.error(`\n${sentence}\n`)
  process.exit(1)
}

/** Runs a program of the system or of the installed packages; true when it succeeded. */
export const run = (command: string, environment: NodeJS.ProcessEnv = {}) =>
  spawnSync(command, {
    shell: true,
    stdio: ['ignore', 'inherit', 'inherit'],
    env: {
      ...process.env,
      PATH: `${resolve('node_modules/.bin')}${delimiter}${process.env.PATH}`,
      ...environment,
    },
  }).status === 0

/** Whatever runs this command, the page is built as it ships. */
export const buildPage = () => run('vite build --logLevel warn', { NODE_ENV: 'production' })
