import { expect, test } from 'vitest'
import { liveForMonths } from '#dev/phone/apps/test-months'
import { startWithRoles } from '#dev/phone/apps/test-roles'
import { createRuntime } from '#src/app/create-runtime'
import type { PlatformName } from '#src/platform/types'
import { estimateContextTokens } from '../history/token-rules'

/** After months with a small model, whose service takes no longer requests than it says. */
const openAfterMonths = async (platform: PlatformName, contextWindow: number, prompt = '', lineLength = 45) => {
  const app = await startWithRoles({ platform, lin: { prompt } })
  app.rt.roles.requireRole('lin').provider.contextWindow = contextWindow
  const conversationId = liveForMonths(app.rt, lineLength)
  const sent: string[] = []
  const { http } = app.phone.answers
  app.phone.answers.http = async (url, init) => {
    const body = String(init?.body)
    sent.push(body)
    if (estimateContextTokens(body) < contextWindow) return http(url, init)
    return Response.json({ error: { message: 'exceeds the context length' } }, { status: 400 })
  }
  return { ...app, conversationId, sent }
}

test.each([
  ['android', 8192, 20],
  ['ios', 8192, 20],
  ['web', 8192, 20],
  ['web', 16_384, 150],
] as const)(
  'after months a small model can do what it is asked, and remembers what it has room for: %s, %i tokens',
  async (platform, contextWindow, lines) => {
    const { rt, phone, model, chat, conversationId } = await openAfterMonths(platform, contextWindow)
    rt.conversations.requireConversation(conversationId).androidContextCarry = '她喜欢猫。'.repeat(180)
    await chat('lin', '提醒我八点吃药')
    const { tools, system } = model.asked[0]!
    expect(tools.map(({ name }) => name)).toEqual(expect.arrayContaining(['memory_save', 'reminder_create']))
    expect(estimateContextTokens(system + JSON.stringify(tools))).toBeLessThan((contextWindow * 7) / 8)

    const told = system.match(/^- 用户写的：第\d+件事/gm) ?? []
    expect(told.length).toBeGreaterThan(lines)
    expect(rt.memories.memoryEntriesLeftOut()).toHaveLength(200 - told.length)
    await phone.finish(rt.records.persistSettings())
    const next = phone.restart()
    const { memories, startUp } = createRuntime(next)
    await next.finish(startUp.ready())
    expect(memories.memoryEntriesLeftOut(), 'also after a restart').toHaveLength(200 - told.length)
  },
)

test.each(['android', 'ios', 'web'] as const)(
  'a small model knows the text that the talk is about, and still has room for what a tool answers: %s',
  async (platform) => {
    const { rt, model, chat, sent } = await openAfterMonths(platform, 8192, `28岁。${'她很安静。'.repeat(100)}`)
    const remind = { name: 'reminder_create', arguments: { title: '吃药', at: '2026-03-03T20:00:00' } }
    model.usual = ({ message, toolResults }) =>
      message.includes('提醒') && !toolResults.length ? { toolCalls: [remind] } : { text: '好，我看完了。'.repeat(8) }
    await chat('lin', `我写的小说：${'长'.repeat(2500)}`)
    for (const text of ['怎么样', '提醒我八点吃药']) {
      await chat('lin', text)
      expect(sent.at(-1)).toContain('长长长')
    }
    expect(rt.records.db().reminders).toHaveLength(1)
    expect(sent, 'nothing was refused').toHaveLength(4)

    await chat('lin', '长'.repeat(5000))
    await chat('lin', '提醒我九点睡觉')
    expect(sent.at(-1), 'an order is worth more than the text before it').toContain('"reminder_create"')
  },
)

test('on Android the memory leaves room for what no summary holds yet, but not for the whole of a long talk', async () => {
  const { rt, chat, sent } = await openAfterMonths('android', 24_576, '', 80)
  rt.messages.update(
    () => true,
    ({ id, content }) => ({ content: `${id}：${content.repeat(6)}` }),
  )
  await chat('lin', '怎么样')
  expect(sent.at(-1)).toContain('"565：')
  expect(sent.at(-1)).toContain('第130件事')
})
