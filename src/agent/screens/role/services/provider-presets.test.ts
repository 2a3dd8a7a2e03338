import { afterEach, beforeEach, expect, test } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { passUntil } from '#dev/phone/test-clock'
import { type ModelService, startModelService } from '#dev/services/model/service'
import type { ChatSendPayload } from '../../../types'
import { providerPreset } from './provider-presets'

let service: ModelService
beforeEach(async () => {
  service = await startModelService()
})
afterEach(() => service.close())

const PRESETS = [
  'anthropic',
  'openrouter',
  'deepseek',
  'gemini',
  'glm',
  'qwen',
  'kimi',
  'siliconflow',
  'openai-compatible',
].map((type) => [type, providerPreset(type).model] as const)

test.each([
  ...PRESETS,
  ['anthropic', 'claude-opus-5-5'],
  ['openai-compatible', 'gpt-5.5'],
  ['openai-compatible', 'gpt-5-mini'],
] as const)('%s, %s answers a second message, remembers, and takes a transfer', async (type, model) => {
  for (const platform of ['web', 'android', 'ios'] as const) {
    const { rt, phone } = createTestRuntime({ platform, answers: { http: fetch } })
    await passUntil(phone, rt.startUp.ready())
    const provider = { type, baseUrl: service.baseUrl, apiKey: 'any', model }
    await passUntil(phone, rt.saveSettings({ provider, userWalletBalance: 50 }))
    const say = (payload: ChatSendPayload) =>
      passUntil(phone, rt.turns.chatStream({ conversationId: rt.records.db().conversations[0]?.id, ...payload }))

    await say({ message: '在吗' })
    await say({ message: '记住我不吃香菜' })
    await say({ transfer: { amount: 5 } })
    const { messages, memoryEntries } = rt.records.db()
    expect(memoryEntries, platform).toMatchObject([{ content: expect.stringContaining('香菜') }])
    expect(messages.filter(({ role }) => role === 'assistant').map(({ content }) => content)).toEqual([
      expect.stringMatching(/[\u4e00-\u9fff]/),
      expect.stringContaining('记好了'),
      expect.stringContaining('收下了'),
    ])
    expect(messages.find(({ transfer }) => transfer)?.transfer?.status).toBe('received')
  }
})
