import { expect, test } from 'vitest'
import { liveForMonths } from '#dev/phone/apps/test-months'
import { startWithRoles } from '#dev/phone/apps/test-roles'
import { estimateContextTokens } from '../history/token-rules'

test.each(['android', 'ios', 'web'] as const)(
  'a small model can still do what it is asked after months: %s',
  async (platform) => {
    const { rt, model, chat } = await startWithRoles({ platform })
    rt.roles.requireRole('lin').provider.contextWindow = 8192
    const conversationId = liveForMonths(rt, 45)
    rt.conversations.requireConversation(conversationId).androidContextCarry = '她喜欢猫。'.repeat(180)
    await chat('lin', '提醒我八点吃药')
    const { tools, system } = model.asked[0]!
    expect(tools.map(({ name }) => name)).toEqual(expect.arrayContaining(['memory_save', 'reminder_create']))
    expect(system).toContain('第199件事')
    expect(estimateContextTokens(system + JSON.stringify(tools))).toBeLessThan(8192 - 1024)
  },
)
