import type { Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { startMcpServer } from '#dev/services/mcp/server'
import { startModelService } from '#dev/services/model/service'
import { heldBack, openFromHome } from '../chatting'
import { type Journey, journey } from '../journey'
import { leave, notifications, tap } from '../notified'
import { storeChats } from '../stored-chats'

const PICTURE = 'data:image/gif;base64,R0lGODlhAQABAIAAAP///wAAACH5BAAAAAAALAAAAAABAAEAAAICRAEAOw=='

const openChat = async ({ start }: Journey) => {
  const model = await startModelService()
  onTestFinished(() => model.close())
  const page = await start()
  const role = { name: '林', walletBalance: 100, savedStickers: [PICTURE] }
  await storeChats(page, [{ role, messages: [{ content: '在吗' }, { content: '在。' }] }])
  await page.evaluate(
    (baseUrl) =>
      window.MorvikAgent.saveSettings({ provider: { type: 'deepseek', baseUrl, apiKey: 'any', model: 'practice' } }),
    model.baseUrl,
  )
  await openFromHome(page)
  const say = async (words: string) => {
    await page.locator('#composer:not(.answering)').waitFor({ state: 'attached' })
    await page.locator('#input').fill(words)
    await page.locator('#send').click()
  }
  const read = (words: string) => page.locator('#messages').getByText(words).first().waitFor()
  /** The next turn of the chat begins with this call; questions in the background have no tools. */
  const willCall = (name: string, input: object) =>
    model.script(({ tools, toolResults }) =>
      tools.length && !toolResults.length ? { toolCalls: [{ name, arguments: input }] } : undefined,
    )
  return { page, model, say, read, willCall }
}

const answer = (page: Page, name: string) => page.locator('.dialog.show').getByRole('button', { name }).click()

for (const platform of ['web', 'android', 'ios'] as const) {
  journey('a role does what the user allows, and says so when it may not', platform, async (steps) => {
    const { page, say, read } = await openChat(steps)
    await say('给我记一笔：notes_create')
    await answer(page, '确定')
    await read('办好了')
    await say('再记一笔：notes_create')
    await answer(page, '取消')
    await read('好，听你的')
    expect(await page.evaluate(() => window.MorvikAgent.request('/notes'))).toMatchObject([{ title: '等你来的时候' }])
  })

  journey('money, a sticker and a signature come through the chat', platform, async (steps) => {
    const { page, say, read, willCall } = await openChat(steps)
    await say('转给我 13.14')
    await page.getByRole('button', { name: '领取' }).click()
    await page.locator('.chat-transfer-card.received').waitFor()
    expect(await page.evaluate(() => window.MorvikAgent.getWallets())).toMatchObject({
      userBalance: 13.14,
      characters: [{ balance: 86.86 }],
    })
    await say('send_saved_sticker')
    await page.locator(`#messages img[src="${PICTURE}"]`).waitFor()
    await read('办好了')
    willCall('update_signature', { signature: '今晚有雨' })
    await say('换个签名')
    await page.getByText('今晚有雨').locator('visible=true').first().waitFor()
  })
}

for (const platform of ['android', 'ios'] as const) {
  journey('a reminder rings', platform, async (steps) => {
    const { page, say, read, willCall } = await openChat(steps)
    // The phone's time has come already; the page, an hour behind, sees it ahead however slowly it runs.
    await steps.context.clock.setSystemTime(Date.now() - 3_600_000)
    willCall('reminder_create', { title: '喝水', at: new Date() })
    await say('一会儿提醒我喝水')
    await answer(page, '确定')
    await read('提醒设好了')
    await page.locator('#btn-home').click()
    await page.locator('body.vemo-home').waitFor()
    const tray = await page.evaluate(() => window.simulatedPhone!.do('notifications'))
    expect(tray).toMatchObject([{ shown: true, content: { title: '林', body: '喝水' } }])
    await page.evaluate(() => window.simulatedPhone!.do('tapNotification', {}))
    // Android's own notifier does not tell the page of a tap.
    if (platform === 'ios') await page.locator('body:not(.vemo-home)').waitFor()
  })
}

for (const platform of ['android', 'ios'] as const) {
  journey('a question that came behind the locked screen is found by its notification', platform, async (steps) => {
    const { page, model, say } = await openChat(steps)
    await page.evaluate(() => window.MorvikAgent.requestNotificationPermission())
    const wish = { title: '起床', at: new Date(Date.now() + 3_600_000) }
    const { answer: acts, letGo } = heldBack({ toolCalls: [{ name: 'reminder_create', arguments: wish }] })
    model.script(({ tools, toolResults }) => (tools.length && !toolResults.length ? acts : undefined))
    await say('一小时后叫我，我睡了啊')
    await page.locator('#btn-menu').click()
    await page.locator('#chat-more-moments').click()
    await page.getByRole('heading', { name: '林的朋友圈' }).waitFor()
    await leave(page)
    letGo()
    await expect.poll(() => notifications(page)).toMatch(/点头.*"shown":true/)
    await tap(page)
    // The way to the chat begins a moment later, and must not answer the question.
    await page.waitForTimeout(1500)
    await answer(page, '确定')
    await expect.poll(() => notifications(page)).toMatch(/^(?!.*点头).*起床/)
  })
}

journey(
  'whoever writes while a role acts and asks keeps every word, and answers nothing unread',
  'android',
  async (steps) => {
    const { page, model, say, read } = await openChat(steps)
    const feeling = { trigger: '下雨了', longing: 60, reason: '想见你' }
    const { answer: acts, letGo } = heldBack({
      toolCalls: [
        { name: 'update_emotion_state', arguments: feeling },
        { name: 'notes_create', arguments: { title: '雨', content: '想见你' } },
      ],
    })
    model.script(({ tools, toolResults }) => (tools.length && !toolResults.length ? acts : undefined))
    await say('给我记一笔：notes_create')
    await page.locator('#input').fill('我')
    letGo()
    await page.evaluate(async () => {
      for (let count = 1; count < 100; count++) {
        document.execCommand('insertText', false, '我')
        await new Promise((resolve) => setTimeout(resolve, 40))
      }
      // The next taps come as soon as the question stands there.
      const buttons = () => document.querySelectorAll<HTMLElement>('.dialog.show button')
      while (!buttons().length) await new Promise(requestAnimationFrame)
      for (const button of buttons()) button.click()
      window.simulatedPhone!.pressBack()
    })
    expect(await page.locator('#input').inputValue()).toBe('我'.repeat(100))
    expect(await page.locator('#ov-emotion.show').count()).toBe(0)
    await page.waitForTimeout(700)
    await answer(page, '确定')
    await read('办好了')
  },
)

journey('a question lets a character be chosen, and goes with the reply that is stopped', 'web', async (steps) => {
  const { page, model, say } = await openChat(steps)
  const note = { title: '雨', content: '想见你' }
  const { answer: acts, letGo } = heldBack({ toolCalls: [{ name: 'notes_create', arguments: note }] })
  model.script(({ tools, toolResults }) => (tools.length && !toolResults.length ? acts : undefined))
  await say('给我记一笔：notes_create')
  await page.locator('#input').focus()
  const inputMethod = await steps.context.newCDPSession(page)
  await inputMethod.send('Input.imeSetComposition', { text: 'xiang', selectionStart: 5, selectionEnd: 5 })
  letGo()
  await page.waitForTimeout(1800)
  await inputMethod.send('Input.insertText', { text: '想' })
  expect(await page.locator('#input').inputValue()).toBe('想')
  await page.locator('#input').fill('')
  await page.locator('#stop').click()
  await page.waitForTimeout(300)
  expect(await page.locator('.dialog').count()).toBe(0)
})

journey('a tool of an MCP server runs once the user has agreed', 'ios', async (steps) => {
  const server = await startMcpServer()
  onTestFinished(() => server.close())
  const { page, model, say, read, willCall } = await openChat(steps)
  await page.evaluate(
    (url) => window.MorvikAgent.saveSettings({ mcpServers: [{ id: 's', name: '', url, token: '', enabled: true }] }),
    server.url,
  )
  willCall('mcp__s__add_numbers', { a: 1200, b: 34 })
  await say('算一下')
  await page.getByText('允许「林」使用「加法」吗？').waitFor()
  await page.getByText('a：1200').waitFor()
  // Whoever calls from outside may leave the detail out.
  await page.evaluate(() => window.dispatchEvent(new CustomEvent('morvik-tool-start')))
  await page.getByText('使用「工具」中').waitFor()
  expect(server.messages).not.toContain('tools/call')
  await answer(page, '确定')
  await read('办好了')
  expect(JSON.stringify(model.requests)).toContain('1234')
})
