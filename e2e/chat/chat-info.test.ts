/*
 * Chats seeded by storeChats are driven through a browser here: the chat menu, deletion, summaries
 * of a chat that outgrows its model, and pinned notes. Where a model is needed, connect starts a
 * local one and points the page's settings at it; a test then scripts answers by words in the
 * instructions and looks up what was sent. Seeding comes before opening the chat. Roles and chats
 * are addressed by place in the seeded list, so the first chat is chat0, its role role0 and its
 * first message chat0-0.
 */
import type { Page, Route } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import type { Answer } from '#dev/services/model/answer'
import { startModelService } from '#dev/services/model/service'
import { openFromHome, say } from '../chatting'
import { journey, waitForHome } from '../journey'
import { storeChats } from '../stored-chats'

/**
 * Numbering starts at zero, so the newest of words(4) reads 第 3 句话. The filler only lengthens each
 * message; it leaves the number searchable.
 */
const words = (count: number, filler = '') =>
  Array.from({ length: count }, (_, at) => ({ content: `第 ${at} 句话${filler}` }))

/** A model that remembers little, so that a chat soon outgrows it. */
const connect = async (page: Page) => {
  const model = await startModelService()
  // Registered straight after the start, so the service is closed even when a later step of the
  // test throws.
  onTestFinished(model.close)
  await page.evaluate(async (baseUrl) => {
    const provider = { type: 'openai-compatible', baseUrl, apiKey: 'x', model: 'practice', contextWindow: 16_000 }
    await window.MorvikAgent.saveSettings({ provider })
  }, model.baseUrl)
  return {
    /** Answers the next request whose instructions hold these words. */
    answer: (asked: string, answer: Answer) =>
      model.script(({ system }) => (system.includes(asked) ? answer : undefined)),
    /** Ratings quote the chat as well; only its own requests offer tools. */
    sentWith: (text: string) =>
      model.requests.map(({ body }) => (body.tools ? JSON.stringify(body) : '')).find((one) => one.includes(text)),
  }
}

const answered = (page: Page) => page.locator('#composer:not(.answering)').waitFor()

/**
 * The id travels as an argument because the inner function runs in the page and can't see
 * variables of the test.
 */
const openByNotification = (page: Page, conversationId: string) =>
  page.evaluate((detail) => window.dispatchEvent(new CustomEvent('morvik-open-conversation', { detail })), {
    conversationId,
  })

journey('what is set for a chat stays; a deleted chat takes its unfinished reply along', 'web', async ({ start }) => {
  const page = await start()
  await storeChats(page, [
    { role: { name: '沈砚' }, messages: words(4) },
    { role: { name: '小满' }, messages: words(2) },
  ])
  await connect(page)
  await openFromHome(page)
  await page.locator('#btn-menu').click()
  await page.locator('#chat-more-language').selectOption('en')
  await page.getByText('Model replies set to English').waitFor()
  expect(await page.locator('#android-summary-continue, #chat-more-desire').count()).toBe(0)
  // The first attempt is cancelled. That the chat survives it shows below, where a message can
  // still be sent from it.
  await page.locator('#chat-more-delete-conv').click()
  await page.getByRole('button', { name: '取消', exact: true }).click()
  await page.locator('#chat-more-close').click()

  // The handler neither continues nor answers a route, so each completion request hangs until the
  // test releases it. That keeps the reply unfinished during the deletion.
  const held: Route[] = []
  await page.route('**/chat/completions', (route) => void held.push(route))
  // Waiting starts before the message is sent; begun afterwards, it could miss a request that had
  // already gone out.
  const asked = page.waitForRequest((request) => !!request.postData()?.includes('还在吗'))
  await say(page, '还在吗')
  await asked
  await page.locator('#btn-menu').click()
  await page.locator('#chat-more-delete-conv').click()
  await page.getByRole('button', { name: '删除', exact: true }).click()
  await page.getByText('这段对话已经删除').waitFor()
  await page.locator('body.vemo-home').waitFor()
  // Released only once the chat is gone and home is showing, so whatever a late reply sets off
  // would happen now. The short pause gives it time to replace the toast.
  await Promise.all(held.map((route) => route.continue()))
  await page.waitForTimeout(300)
  expect(await page.locator('#home-toast').textContent(), 'nobody asks for that reply').toContain('这段对话已经删除')

  await page.reload()
  await waitForHome(page)
  // Read after a reload, so the answers come from what was stored and not from the state of the
  // old page.
  const left = await page.evaluate(() => {
    const { getConversationPreview, getSettings } = window.MorvikAgent
    return [getConversationPreview('chat0'), getConversationPreview('chat1')?.content, getSettings().character]
  })
  // The deleted chat has no preview, the other chat still ends with the second of its two
  // messages, and the language chosen in the menu stays with the first role.
  expect(left).toMatchObject([null, '第 1 句话', { name: '沈砚', dialogueLanguage: 'en' }])
})

/**
 * The first chat holds 44 messages with 200 characters of filler each, over 8,800 characters in
 * all, against the small context window that connect sets. The second chat is short and gives the
 * tests somewhere else to go.
 */
const openLongChat = async (page: Page) => {
  await storeChats(page, [
    { role: { name: '沈砚' }, messages: words(44, '雨'.repeat(200)) },
    { role: { name: '沈砚的朋友' }, messages: words(2) },
  ])
  const model = await connect(page)
  await openFromHome(page)
  return model
}

journey('a long chat is summed up when the user agrees, and handed on to a new one', 'android', async ({ start }) => {
  const page = await start()
  const model = await openLongChat(page)
  // Each scripted answer serves one request. Eight of both kinds are queued so that the test
  // needn't know in how many pieces the chat is summed up.
  for (let piece = 0; piece < 8; piece++) {
    model.answer('你在压缩', { text: '我们聊了很久的雨。' })
    model.answer('交接摘要', { text: '约好了去旧书店。' })
  }
  await say(page, '还记得吗')
  await page.getByRole('button', { name: '整理', exact: true }).click()
  await answered(page)
  expect(model.sentWith('还记得吗')).toContain('我们聊了很久的雨。')
  // An early message must be replaced by the summary in what is sent. The text can't match 第 12 句话
  // or 第 22 句话 by accident, since the space stands right before the number.
  expect(model.sentWith('还记得吗')).not.toContain('第 2 句话')
  expect(await page.getByText('第 2 句话').count(), 'the chat itself keeps every word').toBe(1)

  await page.locator('#btn-menu').click()
  await page.getByRole('button', { name: '带摘要新建' }).click()
  await page.locator('#empty').waitFor()
  await say(page, '走吧')
  await answered(page)
  expect(model.sentWith('走吧')).toContain('约好了去旧书店。')
})

journey('a summary that fails says so in its own chat, and the reply still comes', 'android', async ({ start }) => {
  const page = await start()
  const model = await openLongChat(page)
  const broke = { error: { status: 402, message: 'insufficient_quota' } }
  // Both kinds of summary fail: the first while replying in the long chat, the second when a new
  // chat is asked for.
  model.answer('你在压缩', broke)
  model.answer('交接摘要', broke)
  await say(page, '还记得吗')
  await page.getByRole('button', { name: '整理', exact: true }).click()
  await page.locator('#messages > .ai[data-msg-id]:last-child').waitFor()
  await answered(page)
  const notice = page.locator('#android-context-notice')
  await notice.getByText('额度不足').waitFor()

  await page.locator('#btn-menu').click()
  await page.getByRole('button', { name: '带摘要新建' }).click()
  await page
    .locator('#android-summary-status')
    .getByText(/额度不足.*。原始记录仍保留。/)
    .waitFor()
  // The button has to become usable again after the failure.
  await page.locator('#android-summary-continue:enabled').waitFor()
  // Leaving for another chat must take the notice away, as it belongs to the chat whose summary
  // failed.
  await openByNotification(page, 'chat1')
  await notice.waitFor({ state: 'hidden' })
})

journey('the question of a summary is answered once, however it is left', 'android', async ({ start }) => {
  const page = await start()
  await openLongChat(page)
  await page.getByText('第 43 句话').waitFor()
  // A handle keeps this object alive in the page, so every later call adds to the same list of
  // answers and can abort the current turn.
  const question = await page.evaluateHandle(() => ({ answers: [] as string[], turn: new AbortController() }))
  const ask = (conversationId: string, isAgreedTo = false) =>
    question.evaluate(
      (asked, [conversationId, isAgreedTo]) => {
        // Each question gets its own controller; an aborted one stays aborted and would end the
        // next question at once.
        asked.turn = new AbortController()
        const choose = (choice: string) => asked.answers.push(choice)
        const detail = { conversationId, signal: asked.turn.signal, isAgreedTo, choose, handled: false }
        window.dispatchEvent(new CustomEvent('vemo-android-summary-choice', { detail }))
        // Dispatching is synchronous, so a listener that takes the question has set this by now.
        // False means that nobody took it.
        return detail.handled
      },
      [conversationId, isAgreedTo] as const,
    )
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  // Each way of leaving is paired with the choice it must report. The order counts: answers are
  // compared in sequence, and the last way moves to chat1, where the following steps need to be.
  const ways: [string, () => Promise<unknown>][] = [
    ['skip', () => press('Tab', 'Tab', 'Enter')],
    ['organize', () => press('Tab', 'Tab', 'Tab', 'Enter')],
    ['snooze', () => press('Escape')],
    ['snooze', () => page.touchscreen.tap(8, 400)],
    ['snooze', () => page.evaluate(() => window.simulatedPhone!.pressBack())],
    ['defer', () => question.evaluate(({ turn }) => turn.abort())],
    ['defer', () => openByNotification(page, 'chat1')],
  ]
  // While chat0 is open, a question about chat1 is not taken.
  expect(await ask('chat1')).toBe(false)
  for (const [, leave] of ways) {
    expect(await ask('chat0')).toBe(true)
    await leave()
    // The old question must be gone before the next one is asked, or the next key press could land
    // in it.
    await page.locator('#ov-summary-choice').waitFor({ state: 'detached' })
  }
  expect(await ask('chat1', true), 'what was agreed to goes on').toBe(true)
  // Seven ways give seven answers, and the question already agreed to adds organize without any
  // key press. A second answer to one question would make the list longer.
  expect(await question.evaluate(({ answers }) => answers)).toEqual([...ways.map(([choice]) => choice), 'organize'])

  expect(await ask('chat1')).toBe(true)
  await page.evaluate(() => dispatchEvent(new CustomEvent('morvik-call-incoming', { detail: { firedAt: Date.now() } })))
  await page.locator('#ov-summary-choice').waitFor({ state: 'detached' })
  await page.locator('#call-accept').waitFor()
  expect(await ask('chat1'), 'nobody sees it at the ear').toBe(false)
})

journey('a note leads back to its message, and can be taken down when its chat is gone', 'web', async ({ start }) => {
  const page = await start()
  await storeChats(page, [
    { role: { name: '沈砚' }, messages: words(2) },
    { role: { name: '小满' }, messages: words(90) },
  ])
  // Two notes point into chat0, which is then deleted, so they outlive the messages they quote.
  await page.evaluate(async () => {
    await window.MorvikAgent.togglePinMessage('chat0', 'chat0-0')
    await window.MorvikAgent.togglePinMessage('chat0', 'chat0-1')
    await window.MorvikAgent.togglePinMessage('chat1', 'chat1-5')
    await window.MorvikAgent.request('/conversations/chat0', { method: 'DELETE' })
  })
  await page.getByRole('button', { name: '触点' }).click()
  await page.locator('#home-pinned-notes').click()
  await page.getByText('2 条便签').click()
  await page.getByText('跳转到对话').first().click()
  await page.getByText('这条消息不存在').waitFor()
  // The first note listed is the one for chat0-1, because chat0-0 is what remains at the end.
  await page.getByText('取消钉').first().click()
  await page.locator('#pinned-detail-list').getByText('TA 说的').waitFor({ state: 'detached' })
  await page.locator('#pinned-detail-back').click()
  expect(await page.locator('#pinned-roster-list .row .text').allTextContents()).toEqual([
    '小满1 条便签',
    '沈砚1 条便签',
  ])

  // Message 5 of 90 lies far above the newest ones, so the jump has to bring it into view.
  await page.locator('#pinned-roster-list .row').first().click()
  await page.getByText('跳转到对话').click()
  await page.locator('.search-hit').getByText('第 5 句话').waitFor()
  expect(await page.locator('#agent-name-top').textContent()).toBe('小满')
  await page.reload()
  await waitForHome(page)
  const kept = await page.evaluate(() => ['role0', 'role1'].flatMap(window.MorvikAgent.getPinnedNotes))
  expect(kept.map(({ messageId }) => messageId)).toEqual(['chat0-0', 'chat1-5'])
})
