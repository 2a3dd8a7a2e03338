import { startVitest } from 'vitest/node'
import { requireBrowser, wishForWebKit } from '#dev/browser'
import { checkSources } from './quick-checks'

requireBrowser()
wishForWebKit()
checkSources()

const vitest = await startVitest('test', [], { run: true })
const modules = vitest.state.getTestModules()
const tests = modules.flatMap((module) => [...module.children.allTests()])
const count = (state: string) => tests.filter((test) => test.result().state === state).length
const broken = modules.filter((module) => module.errors().length > 0).length
await vitest.close()

for (const test of tests.filter((one) => one.diagnostic()?.flaky)) {
  console.log(`\nPassed only at the second try: ${test.module.relativeModuleId} > ${test.fullName}`)
  for (const { stack } of test.result().errors ?? []) console.log(stack)
}
console.log(`\n${count('passed')} passed, ${count('failed') + broken} failed`)
process.exit()
