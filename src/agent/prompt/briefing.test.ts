import { expect, test } from 'vitest'
import { liveForMonths } from '#dev/phone/apps/test-months'
import { startWithRoles } from '#dev/phone/apps/test-roles'

test.each(['android', 'web'] as const)(
  'a small model can still do what it is asked after months: %s',
  async (platform) => {
    const { rt, model, chat } = await startWithRoles({ platform })
    rt.roles.requireRole('lin').provider.contextWindow = 8192
    liveForMonths(rt, 45)
    await chat('lin', '提醒我八点吃药')
    const { tools, system } = model.asked[0]!
    expect(tools.map(({ name }) => name)).toContain('reminder_create')
    expect(system).toContain('第199件事')
  },
)
