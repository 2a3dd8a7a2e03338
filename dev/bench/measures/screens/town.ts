/*
 * Times how much a town adds to the preparation of a chat turn, without a browser page.
 * startOfTurn runs twice, without and with a town, on a newly created app, and the difference of
 * the two medians is the value.
 */
import { createWithRoles } from '#dev/phone/apps/test-roles'
import { livedInTown } from '../../lived-in-town'
import type { Measure } from '../../measure'

const OTHERS = ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h']

/** From the first question after the tools to the finished prompt, with a town that is due for a refresh. */
const startOfTurn = async (hasTown: boolean): Promise<number> => {
  const { rt, phone } = createWithRoles({
    platform: 'android',
    settings: { worldSystem: { enabled: true, timezone: 'Asia/Shanghai' } },
    others: Object.fromEntries(OTHERS.map((id) => [id, {}])),
  })
  await phone.finish(rt.startUp.ready())
  const roleId = rt.roles.activeRoleId()
  const context = { roleId, conversationId: '', ownChat: true }
  rt.records.db().iosCity = hasTown ? livedInTown(phone.clock.now(), ['lin', 'su', ...OTHERS]) : undefined
  const times: number[] = []
  for (let turn = 0; turn < 20; turn += 1) {
    // This moves the phone's clock, while performance.now measures real time; with the second
    // advance, six minutes lie between two turns.
    await phone.advance(3 * 60_000)
    const before = performance.now()
    const toolNames = await rt.toolList.toolNamesForTurn([{ role: 'user', content: '在吗' }], context)
    rt.prompts.buildChatPrompt(roleId, '2026-03-03', { toolNames, ownChat: true })
    times.push(performance.now() - before)
    await phone.advance(3 * 60_000)
  }
  // Of 20 sorted times the one at index 10 is a median, which a single slow turn cannot shift far.
  return times.sort((a, b) => a - b)[10]!
}

export const townInChatTurn: Measure = {
  what: 'what the town adds to the start of a chat turn, with ten roles and 5,000 visits',
  unit: 'ms',
  async run() {
    const without = await startOfTurn(false)
    return { value: (await startOfTurn(true)) - without, limit: 5 }
  },
}
