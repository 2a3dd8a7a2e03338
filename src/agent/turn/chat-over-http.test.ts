import { afterEach, beforeEach, expect, test } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { passUntil } from '#dev/phone/test-clock'
import { type ModelService, startModelService } from '#dev/services/model/service'
import type { PlatformName } from '#src/platform/types'
import type { ToolContext } from '../types'

let service: ModelService
beforeEach(async () => {
  service = await startModelService()
})
afterEach(() => service.close())

/** The whole app over a model service; its role has one tool. */
const openChat = async (platform: PlatformName, type: string) => {
  const { rt, phone } = createTestRuntime({ platform, answers: { http: fetch } })
  const calls: ToolContext[] = []
  const run = async (_input: unknown, context: ToolContext) => calls.push(context)
  rt.joins.tools = rt.joins.tools.filter(({ name }) => name === 'memory_save').map((tool) => ({ ...tool, run }))
  await passUntil(phone, rt.startUp.ready())
  const provider = { type, baseUrl: service.baseUrl, apiKey: 'any', model: 'practice' }
  await passUntil(phone, rt.saveSettings({ provider }))
  const say = (message: string) =>
    passUntil(phone, rt.turns.chatStream({ message, conversationId: rt.records.db().conversations[0]?.id }))
  return { rt, calls, say, texts: () => rt.records.db().messages.map(({ content }) => content) }
}

test.each([
  ['android', 'deepseek'],
  ['ios', 'deepseek'],
  ['web', 'anthropic'],
] as const)('on a bad day of the service nothing is stored twice (%s, %s)', async (platform, type) => {
  const { rt, calls, say, texts } = await openChat(platform, type)
  const told = { toolCalls: [{ name: 'memory_save', arguments: { content: '猫' } }] }

  service.script(told, { text: '我记住了，你的猫', breaks: 'dropped connection' })
  await expect(say('我养了猫')).rejects.toThrow(/[\u4e00-\u9fff]{4}/)
  service.script({ text: '好', error: { status: 200, message: '账户余额不足' } })
  await expect(say('在吗')).rejects.toThrow('账户余额不足')
  // A service that answers whole has given nothing to read.
  const read = type === 'anthropic' ? ['我养了猫', '在吗'] : ['我养了猫', '我记住了，你的猫', '在吗', '好']
  expect(texts()).toEqual(read)

  service.script({ error: { status: 503, message: 'overloaded' } }, { text: '在的。' })
  await say('在吗？')
  expect(texts()).toEqual([...read, '在吗？', '在的。'])
  expect(calls).toMatchObject([{ roleId: rt.roles.activeRoleId(), ownChat: true }])
  expect(rt.records.db().conversations).toHaveLength(1)
})
