import type { Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import type {} from '#src/chat/screens/composer/chat-posting'
import { connect, goHome, heldBack, openByNotification, openFromHome, PICTURE, say, to, words } from '../chatting'
import { type Journey, journey } from '../journey'
import { button, toast } from '../steps'
import { type StoredChat, storeChats } from '../stored-chats'

const BROKEN = { text: '从前有一座山', breaks: 'dropped connection' } as const
const OTHER_CHAT = { role: { name: '小满' }, messages: [{ content: '小满在吗' }] }

/** In the chat with a role that can answer; there is a second role with a chat of its own. */
const inChat = async ({ start }: Journey, messages: StoredChat['messages'], theme = 'minimal') => {
  const model = await startModelService()
  onTestFinished(() => model.close())
  const page = await start()
  await page.evaluate((name) => localStorage.setItem('vemo_theme', name), theme)
  await storeChats(page, [{ role: { name: '沈砚' }, messages }, OTHER_CHAT])
  await connect(page, model)
  await openFromHome(page)
  await page.locator('#messages > *').first().waitFor()
  return { page, model }
}

const bubble = (page: Page, text: string) => page.locator('#messages').getByText(text, { exact: true })
const expectChat = (page: Page, texts: string[]) =>
  expect.poll(() => page.locator('#messages .bubble').allTextContents()).toEqual(texts)

const act = async (page: Page, text: string, name: string) => {
  await bubble(page, text).tap()
  await button(page, name).tap()
}

/** Keeps the model's answer back until the journey lets it through. */
const holdModel = async (page: Page) => {
  let release = () => {}
  const released = new Promise<void>((resolve) => {
    release = resolve
  })
  await page.route('**/chat/completions', (route) => released.then(() => route.continue()))
  return release
}

for (const theme of ['minimal', 'imsg']) {
  journey(`a reply is written anew, and the old one stays within reach in ${theme}`, 'web', async (steps) => {
    // The role wrote the last one by itself.
    const { page, model } = await inChat(steps, [...words(2), { role: 'assistant', content: '睡了吗' }], theme)
    model.script(to('', { text: '还醒着吗' }))
    await act(page, '睡了吗', '重新生成')
    await expectChat(page, ['第 0 句话', '第 1 句话', '还醒着吗'])
    expect(await button(page, '下一版本').isDisabled()).toBe(true)
    await button(page, '上一版本').tap()
    await expectChat(page, ['第 0 句话', '第 1 句话', '睡了吗'])

    await act(page, '睡了吗', '删除当前分支')
    await button(page, '删除').tap()
    await expectChat(page, ['第 0 句话', '第 1 句话', '还醒着吗'])
    expect(await page.locator('.msg-ver').count()).toBe(0)
  })
}

/** Whoever begins anew at an old message is told how much stands behind it. */
const startOver = async (page: Page, later: number) => {
  await page.getByRole('alertdialog').getByText(`后面的 ${later} 条消息`).waitFor()
  await button(page, '重新开始').tap()
}

journey('what came after an old reply is never lost by surprise', 'web', async (steps) => {
  const { page, model } = await inChat(steps, words(6))
  const all = words(6).map(({ content }) => content)
  await act(page, '第 1 句话', '重新生成')
  await button(page, '取消').tap()
  model.script(to('', { text: '换一句' }))
  await button(page, '重新生成').tap()
  await startOver(page, 4)
  await expectChat(page, ['第 0 句话', '换一句'])
  await button(page, '上一版本').last().tap()
  await expectChat(page, all)
  await act(page, '第 1 句话', '删除当前分支')
  await page.getByRole('alertdialog').getByText('后面的 4 条消息也在这个分支里').waitFor()
  await button(page, '取消').tap()

  // This theme draws no pager.
  await page.evaluate(() => localStorage.setItem('vemo_theme', 'chatblue'))
  await page.reload()
  await expectChat(page, all)
  for (const [text, version, shown] of [
    ['第 0 句话', '下一版本', ['第 0 句话', '换一句']],
    ['换一句', '上一版本', all],
  ] as const) {
    await bubble(page, text).click({ button: 'right' })
    await page.locator('.wx-menu').getByText(version).tap()
    await expectChat(page, [...shown])
  }
})

journey('edited words are lost to no step back, no running reply and no failure', 'web', async (steps) => {
  const { page, model } = await inChat(steps, words(2))
  const field = page.locator('#edit-message-input')
  const release = await holdModel(page)
  model.script(to('在吗', { text: '我在这里' }))
  await say(page, '在吗')
  await act(page, '第 0 句话', '编辑')
  await page.locator('#edit-message-input:focus').waitFor()
  await field.fill('换个说法')
  await page.keyboard.press('Escape')
  await button(page, '编辑').tap()
  expect(await field.inputValue()).toBe('换个说法')
  await button(page, '保存').tap()
  await toast(page, 'TA 还在回话，等这句说完再保存')
  release()
  await page.locator('#composer:not(.answering)').waitFor()

  model.script(to('换个说法', BROKEN))
  await button(page, '保存').tap()
  await startOver(page, 2)
  await toast(page, '中途断开')
  await expectChat(page, ['第 0 句话', '第 1 句话', '在吗', '我在这里'])

  model.script(to('换个说法', { text: '这样也好' }))
  await act(page, '第 0 句话', '编辑')
  await button(page, '保存').tap()
  await startOver(page, 2)
  await expectChat(page, ['换个说法', '这样也好'])
})

journey('a message is copied, pinned and deleted, by its buttons and by a long press', 'ios', async (steps) => {
  await steps.context.grantPermissions(['clipboard-read', 'clipboard-write'])
  const { page } = await inChat(steps, [...words(2), { content: '今天先睡吧。明天再说好了。' }])
  await act(page, '第 1 句话', '复制消息')
  await page.getByText('✓ 已复制').waitFor()
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('第 1 句话')
  await button(page, '钉这条消息').tap()
  await button(page, '取消钉').waitFor()

  const menu = page.locator('.wx-menu')
  await bubble(page, '明天再说好了。').dispatchEvent('touchstart', {
    touches: [{ identifier: 0, clientX: 380, clientY: 300 }],
  })
  await menu.waitFor()
  expect(await menu.locator('button').allTextContents()).toEqual(['复制', '编辑', '钉便签', '删除'])
  expect(await menu.evaluate((shown: HTMLElement) => shown.offsetLeft + shown.offsetWidth)).toBe(390 - 8)
  await menu.getByText('删除').tap()
  await page.getByRole('alertdialog').getByText('它一共 2 段，会一起删掉。').waitFor()
  await page.getByRole('alertdialog').getByText('删除', { exact: true }).tap()
  await expectChat(page, ['第 0 句话', '第 1 句话'])
})

journey('a picture without words reaches its buttons and its menu', 'android', async (steps) => {
  const { page } = await inChat(steps, [{ content: '', image: PICTURE }, ...words(2)])
  const picture = page.locator('#messages .pic')
  await page.locator('#messages').tap({ position: { x: 30, y: 80 } })
  await button(page, '钉这条消息').tap()
  await button(page, '取消钉').waitFor()

  await picture.dispatchEvent('touchstart', { touches: [{ identifier: 0, clientX: 300, clientY: 200 }] })
  await page.locator('.wx-menu').waitFor()
  expect(await page.locator('.wx-menu button').allTextContents()).toEqual(['钉便签', '删除'])
  await page.locator('.wx-menu').getByText('删除').tap()
  await page.getByRole('alertdialog').getByText('删除', { exact: true }).tap()
  await picture.waitFor({ state: 'detached' })
})

for (const [theme, keys] of [
  ['minimal', ['Tab', 'Tab', 'Enter']],
  ['chatblue', ['Enter', 'Tab', 'Tab', 'Enter']],
] as const) {
  journey(`a message is pinned with the keyboard alone in ${theme}`, 'web', async (steps) => {
    const { page } = await inChat(steps, words(2), theme)
    await page.locator('#continue-chip').waitFor()
    const row = page.locator('#messages > [data-msg-id="chat0-1"]')
    await row.click({ trial: true })
    await row.focus()
    for (const key of keys) await page.keyboard.press(key)
    await toast(page, '已经钉成便签')
    expect(await row.evaluate((one) => one === document.activeElement), 'the focus stays with it').toBe(true)
  })
}

journey('a long version that one pages back to is drawn from its newest page', 'web', async (steps) => {
  const { page, model } = await inChat(steps, words(200))
  model.script(to('', { text: '从头再来' }))
  await page.evaluate(() =>
    window.MorvikAgent.editMessageAndResend({ conversationId: 'chat0', messageId: 'chat0-0', content: '换个开头' }, {}),
  )
  await openByNotification(page, 'chat0')
  await expectChat(page, ['换个开头', '从头再来'])
  await button(page, '上一版本').last().tap()
  await page.getByText('加载更早的消息（还有 140 条）').waitFor()
  expect(await page.locator('#messages > *').count()).toBe(60)
})

journey('a reply that breaks off says so, wherever one is by then, and is asked for again', 'web', async (steps) => {
  const { page, model } = await inChat(steps, words(2))
  const missing = page.locator('#missing-reply')
  const release = await holdModel(page)
  model.script(to('讲个故事', BROKEN))
  await say(page, '讲个故事')
  await goHome(page)
  release()
  await toast(page, '中途断开')

  // The page forgets why; the message still waits.
  await page.reload()
  await openFromHome(page)
  await missing.waitFor()
  // Of the broken one the page may have read some words; then those are what the role goes on from.
  model.script(to('', { error: { status: 401, message: 'Invalid API key' } }))
  await missing.getByRole('button').last().click()
  await missing.getByText('API Key 没有通过').waitFor()
  await missing.getByText('连接模型').waitFor()
  model.script(to('', { text: '从前有座山。' }))
  await missing.getByText('重试').click()
  await bubble(page, '从前有座山。').waitFor()
  expect(await missing.isVisible()).toBe(false)
  expect(await bubble(page, '讲个故事').count()).toBe(1)
})

journey('a silent service holds its own chat only, and there its reply can be stopped', 'web', async (steps) => {
  const { page, model } = await inChat(steps, words(2))
  model.script(to('讲个故事', { text: '从前有一座山，山里有一片湖。', breaks: 'silence' }))
  await say(page, '讲个故事')
  const half = page.locator('.live-typing').getByText('从前有一座山')
  await half.waitFor()
  await openByNotification(page, 'chat1')
  await expectChat(page, ['小满在吗'])
  await page.evaluate((provider) => window.MorvikAgent.saveSettings({ provider }), {
    type: 'openai-compatible',
    baseUrl: model.baseUrl,
    apiKey: 'x',
    model: 'practice',
  })
  model.script(to('在吗', { text: '我在。' }))
  await say(page, '在吗')
  await expectChat(page, ['小满在吗', '在吗', '我在。'])

  await openByNotification(page, 'chat0')
  await half.waitFor()
  await button(page, '停止').click()
  await page.locator('#composer:not(.answering)').waitFor()
  await expectChat(page, ['第 0 句话', '第 1 句话', '讲个故事', '从前有一座山，山里有一片湖。'])
  model.script(to('', { text: '湖边住着一个人。' }))
  await page.getByText('接着说').click()
  await bubble(page, '湖边住着一个人。').waitFor()
})

journey('several messages in a row are answered together', 'web', async (steps) => {
  const { page, model } = await inChat(steps, words(2))
  const before = ['第 0 句话', '第 1 句话', '下课了', '有个学生', '哭了']
  const silent = { text: '嗯', delay: new Promise<void>(() => {}) }
  const { answer, letGo } = heldBack({ text: '怎么了' })
  model.script(to('下课了', silent), to('有个学生', silent), to('哭了', answer))
  for (const text of ['下课了', '有个学生', '哭了']) await say(page, text)
  await expectChat(page, [...before, ''])
  letGo()
  await expectChat(page, [...before, '怎么了'])
  const asked = JSON.stringify(model.requests.at(-1)!.body.messages)
  expect(asked).toMatch(/下课了.*有个学生.*哭了/)

  // Once the role speaks it may finish, wherever one is by then; the rest is answered after that.
  const story = '从前有座山，山里有座庙，庙里有个老和尚。'
  model.script(to('讲个故事', { text: story, tokensPerSecond: 5 }), to('然后呢', { text: '他在讲故事。' }))
  await say(page, '讲个故事')
  await page.locator('.live-typing').getByText('从前有座山').waitFor()
  await say(page, '然后呢')
  await openByNotification(page, 'chat1')
  await expectChat(page, ['小满在吗'])
  await openByNotification(page, 'chat0')
  const soFar = [...before, '怎么了', '讲个故事', story, '然后呢', '他在讲故事。']
  await expectChat(page, soFar)

  /** Until it is stored, what was said is kept for the case that the page ends. */
  const isStored = (text: string) =>
    expect.poll(() => page.evaluate(() => Object.values(localStorage).join())).not.toContain(text)
  const later = (seconds: number) => page.clock.setSystemTime(Date.now() + seconds * 1000)

  // Whoever asks a slow role whether it is there does not begin to wait anew.
  const slow = heldBack({ text: '再讲一个' })
  model.script(to('还要听', slow.answer), to('在吗', { text: '在呢' }))
  await say(page, '还要听')
  await expectChat(page, [...soFar, '还要听', ''])
  await later(20)
  await say(page, '在吗')
  await expectChat(page, [...soFar, '还要听', '', '在吗'])
  slow.letGo()
  const told = [...soFar, '还要听', '再讲一个', '在吗', '在呢']
  await expectChat(page, told)

  // Before the first word, one press stops what waits as well.
  model.script(to('睡不着', silent))
  await say(page, '睡不着')
  await expectChat(page, [...told, '睡不着', ''])
  await later(40)
  await say(page, '陪我')
  await isStored('陪我')
  await button(page, '停止').click()
  await page.locator('#composer:not(.answering)').waitFor()
  const all = [...told, '睡不着', '陪我']
  await expectChat(page, all)

  // Of one that has been silent for long nothing may come any more, whatever waits behind it; the next may finish again.
  await page.evaluate(async (baseUrl) => {
    // Streams notice by themselves that nothing comes.
    await window.MorvikAgent.saveSettings({ provider: { type: 'anthropic', baseUrl, apiKey: 'x', model: 'practice' } })
  }, model.baseUrl)
  const late = heldBack({ text: '还没' })
  model.script(to('晚安', silent), to('喂', late.answer), to('醒醒', { text: '我在' }))
  await say(page, '晚安')
  await expectChat(page, [...all, '晚安', ''])
  await later(100)
  await say(page, '睡了吗')
  await isStored('睡了吗')
  await later(240)
  await say(page, '喂')
  await expectChat(page, [...all, '晚安', '睡了吗', '喂', ''])
  await expect.poll(() => JSON.stringify(model.requests.at(-1)!.body.messages)).toContain('喂')
  await later(260)
  await say(page, '醒醒')
  await isStored('醒醒')
  late.letGo()
  const awake = [...all, '晚安', '睡了吗', '喂', '还没', '醒醒', '我在']
  await expectChat(page, awake)

  // No reply may go on that does not know whom it speaks with.
  model.script(to('抱抱我', silent), to('初二', { text: '早点睡' }))
  await say(page, '抱抱我')
  await expectChat(page, [...awake, '抱抱我', ''])
  await later(300)
  await say(page, '我今年13岁，上初二')
  await expectChat(page, [...awake, '抱抱我', '我今年13岁，上初二', '早点睡'])
})

journey('a reply that ends elsewhere leaves the page alone, and only that one is unread', 'web', async (steps) => {
  const { page, model } = await inChat(steps, words(2))
  const unread = () =>
    page.evaluate(() => window.MorvikAgent.getUnreadSummary(JSON.parse(localStorage.vemo_unread_reads)).conversations)
  model.script(to('在吗', { text: '我在这里' }))
  await say(page, '在吗')
  await page.locator('[data-msg-id]').getByText('我在这里').waitFor()
  expect(await unread()).toEqual({})

  const release = await holdModel(page)
  await say(page, '慢慢想')
  await page.locator('.live-typing').waitFor()
  await openByNotification(page, 'chat1')
  await expectChat(page, ['小满在吗'])
  release()
  await page.locator('#composer:not(.answering)').waitFor()
  await expectChat(page, ['小满在吗'])
  expect(await page.locator('#agent-name-top').textContent()).toBe('小满')
  await page.evaluate(() => window.MorvikAgent.switchProfile('role0'))
  await expect.poll(unread).toEqual({ chat0: 1 })
})

journey('another screen says something in the newest chat, one thing at a time', 'android', async ({ start }) => {
  const model = await startModelService()
  onTestFinished(() => model.close())
  const page = await start()
  await storeChats(page, [{ role: { name: '沈砚' }, messages: words(100) }])
  await connect(page, model)
  model.script(to('听这首', { text: '很好听' }))
  const answers = await page.evaluate(() => {
    const post = () => window.VemoListenChat!.send({ message: '听这首' }).catch(({ message }: Error) => message)
    return Promise.all([post(), post()])
  })
  expect(answers).toMatchObject([
    { conversationId: 'chat0', reply: '很好听' },
    '等 TA 回完这句话或结束通话，再一起听。',
  ])
  expect(await page.locator('#messages > *').count(), 'only the newest page is drawn').toBe(60)
})

/** A minute of silence. */
const silence = () => {
  const head = 'UklGRiRTBwBXQVZFZm10IBAAAAABAAEAQB8AAEAfAAABAAgAZGF0YQBTBwA='
  const sound = Buffer.concat([Buffer.from(head, 'base64'), Buffer.alloc(480_000, 128)])
  return {
    audioDataUrl: `data:audio/wav;base64,${sound.toString('base64')}`,
    transcript: '晚安',
    chineseTranslation: '',
    duration: 60,
  }
}

journey('one voice plays at a time, and only that one looks so', 'web', async (steps) => {
  const { page } = await inChat(steps, [{ role: 'assistant', content: '', voiceMessages: [silence(), silence()] }])
  const playing = () =>
    page.locator('.voice-message').evaluateAll((all) => all.map((one) => one.classList.contains('playing')))
  await button(page, '播放或暂停语音').first().tap()
  await expect.poll(playing).toEqual([true, false])
  await button(page, '播放或暂停语音').last().tap()
  await expect.poll(playing).toEqual([false, true])
})

journey("a step back closes the composer's panel first; a new chat has nothing to go on from", 'web', async (steps) => {
  const { page } = await inChat(steps, words(2))
  await page.locator('#btn-attach').tap()
  await page.locator('#plus-emoji').tap()
  await page.locator('#emoji-panel').waitFor()
  await page.keyboard.press('Escape')
  await page.locator('#emoji-panel').waitFor({ state: 'hidden' })
  await page.locator('#btn-attach').tap()
  await page.keyboard.press('Escape')
  await page.locator('#plus-panel').waitFor({ state: 'hidden' })
  await page.locator('#btn-attach').tap()
  await goHome(page)

  await page.locator('#home-new-chat').dispatchEvent('click')
  await page.locator('#empty').waitFor()
  expect(await page.locator('#plus-panel:visible, #continue-chip:visible').count()).toBe(0)
  await say(page, '在吗')
  await page.locator('#continue-chip').waitFor()
})
