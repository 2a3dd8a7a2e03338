import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { startMcpServer } from '#dev/services/mcp/server'
import type { Answer } from '#dev/services/model/answer'
import { type ModelService, startModelService } from '#dev/services/model/service'
import { openFromHome, say } from '../chatting'
import { journey } from '../journey'
import { storeChats } from '../stored-chats'

const openChat = async (page: Page, model: ModelService, type: string) => {
  await storeChats(page, [{ role: { name: '沈砚' }, messages: [{ content: '早' }, { content: '早啊' }] }])
  const provider = { type, baseUrl: model.baseUrl, apiKey: 'any', model: 'practice' }
  await page.evaluate((fields) => window.MorvikAgent.saveSettings(fields), { provider })
  await openFromHome(page)

  return {
    /** The answers are for the chat alone: roles also ask the service by themselves, without tools. */
    async say(words: string, ...answers: Answer[]) {
      for (const answer of answers)
        model.script(({ tools, message }) => (tools.length && message.includes(words) ? answer : undefined))
      await page.locator('#composer:not(.answering)').waitFor()
      await page.locator('#input').fill(words)
      await page.locator('#send').click()
    },
    reads: (words: string) => page.locator('#messages > :last-child', { hasText: words }).waitFor(),
    isTold: (words: string) => page.locator('#missing-reply', { hasText: words }).waitFor(),
    async stored() {
      await page.locator('#composer:not(.answering)').waitFor()
      const chat = await page.evaluate(() => window.MorvikAgent.request('/conversations/chat0'))
      return chat.messages.slice(2)
    },
  }
}

const HALF = '我刚才一直在想你说的那件事，其实'

for (const [platform, type] of [
  ['web', 'deepseek'],
  ['android', 'deepseek'],
  ['web', 'anthropic'],
] as const) {
  journey(`${type} breaks off: a sentence says so, and the next message works`, platform, async ({ start }) => {
    const model = await startModelService()
    const page = await start()
    const { say, reads, isTold, stored } = await openChat(page, model, type)
    const cutShort = type === 'anthropic' ? '模型服务的回答不完整' : '模型的回复中途断开了'

    await say('在吗', { text: HALF, breaks: 'dropped connection' })
    await isTold('模型的回复中途断开了')
    await say('听得到吗', { text: HALF, error: { status: 200, message: '账户余额不足' } })
    await isTold('账户余额不足')
    await say('喂', { text: HALF, breaks: 'half an event' })
    await isTold(cutShort)
    await say('人呢', { text: HALF, breaks: 'early end' })
    await isTold(cutShort)
    await say('回来了吗', { text: '回来了' })
    await reads('回来了')

    const whole = (await stored()).filter(({ brokenOff }) => !brokenOff).map(({ content }) => content)
    expect(whole).toEqual(['在吗', '听得到吗', '喂', '人呢', '回来了吗', '回来了'])

    await say('讲个故事', { text: '从前有座山，山里', finishReason: type === 'anthropic' ? 'max_tokens' : 'length' })
    await isTold('话没说完')
    model.script(({ system }) => (system.includes('【接着说】') ? { text: '有座庙' } : undefined))
    await page.locator('#missing-reply-retry').click()
    await reads('有座庙')
    await model.close()
  })
}

journey('a tool of an MCP server runs once, whatever breaks around it', 'android', async ({ start }) => {
  const [model, server] = await Promise.all([startModelService(), startMcpServer()])
  const page = await start()
  const { say, reads, stored } = await openChat(page, model, 'deepseek')
  const mcpServers = [{ id: 'srv_a', name: '算术', url: server.url, token: '', enabled: true }]
  await page.evaluate((fields) => window.MorvikAgent.saveSettings(fields), { mcpServers })
  const add = (args: object | string) => ({ toolCalls: [{ name: 'mcp__srv_a__add_numbers', arguments: args }] })
  const allow = () => page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  const lastResult = () => model.requests.findLast(({ body }) => body.tools)?.body.messages.at(-1).content

  await say(
    '一加二',
    add('{"a":1,'),
    add({ a: 1, b: 2 }),
    { error: { status: 503, message: 'overloaded' } },
    { text: '是三' },
  )
  await allow()
  await reads('是三')
  expect(JSON.parse(lastResult())).toMatchObject({ content: [{ type: 'text', text: '3' }] })
  expect(server.messages.filter((method) => method === 'tools/call')).toHaveLength(1)

  await server.close()
  await say('二加二', add({ a: 2, b: 2 }), { text: '算不了' })
  await allow()
  await reads('算不了')
  expect(JSON.parse(lastResult())).toMatchObject({ ok: false, error: expect.stringContaining('MCP 算术') })
  expect((await stored()).map(({ content }) => content)).toEqual(['一加二', '是三', '二加二', '算不了'])
  await model.close()
})

journey('a service that lets no web page in is not taken for a dead network', 'web', async ({ start }) => {
  const service = createServer((_request, response) => response.end('{}')).listen(0, '127.0.0.1')
  onTestFinished(() => void service.close())
  await once(service, 'listening')
  const baseUrl = `http://127.0.0.1:${(service.address() as AddressInfo).port}/v1`
  const page = await start()
  await page.evaluate((address) => {
    const provider = { type: 'openai-compatible', baseUrl: address, apiKey: 'any', model: 'practice' }
    return window.MorvikAgent.saveSettings({ provider }).then(() => {})
  }, baseUrl)
  await page.locator('#home-new-chat').dispatchEvent('click')
  await say(page, '在吗')
  await page.locator('#missing-reply', { hasText: '多半是这家服务不让网页直接连接' }).waitFor()
  await page.locator('#missing-reply-connect').click()
  await page.locator('#provider-test').click()
  await page.locator('#provider-status', { hasText: '多半是这家服务不让网页直接连接' }).waitFor()
})
