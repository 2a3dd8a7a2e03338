import { startVitest } from 'vitest/node'
import { findBrowser } from '../browser'
import { checkSources } from './quick-checks'
import { run, stop } from './run'

const installBrowser = () => {
  if (process.getuid?.() === 0 && run('command -v apt-get >/dev/null')) {
    console.log('Installing Chromium …')
    run('apt-get update -qq && apt-get install -qq --no-install-recommends chromium fonts-noto-cjk', {
      DEBIAN_FRONTEND: 'noninteractive',
    })
  }
  if (!findBrowser())
    stop(
      'No browser was found: install Chromium or Chrome (on Debian: sudo apt install chromium), or name one in BROWSER_PATH. `npm run check` does without.',
    )
}

if (!findBrowser()) installBrowser()
checkSources()

const vitest = await startVitest('test', [], { run: true })
const modules = vitest.state.getTestModules()
const tests = modules.flatMap((module) => [...module.children.allTests()])
const count = (state: string) => tests.filter((test) => test.result().state === state).length
const broken = modules.filter((module) => module.errors().length > 0).length
await vitest.close()

console.log(`\n${count('passed')} passed, ${count('failed') + broken} failed`)
process.exit()
