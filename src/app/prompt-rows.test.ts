import { expect, test } from 'vitest'
import { startWithTools } from '#dev/phone/apps/test-tools'
import { PROMPT_ORDER } from '#src/agent/prompt/prompt-row-rules'

test.each(['android', 'ios', 'web'] as const)('on %s every row of the prompt has its text', async (platform) => {
  const { rt } = await startWithTools({ platform })
  expect(Object.keys(rt.joins.promptRows).sort()).toEqual(Object.values(PROMPT_ORDER).flat().sort())
})
