import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import { connect, heldBack, say, to } from '../chatting'
import { journey } from '../journey'
import { storeChats } from '../stored-chats'

const TALK = [{ content: '在吗' }, { content: '在。' }]
const HOSTILE = '"><img src=x onerror="throw Error(1)">'

const tab = (page: Page, name: string) => page.getByRole('navigation').getByText(name).click()

/** The classes that say where the page is and whether it moves. */
const place = (page: Page) => () =>
  page.evaluate(() => [...document.body.classList].filter((name) => /^vemo-(home|nav-)/.test(name)).join(' ') || 'chat')

const openChat = async (page: Page) => {
  await page.locator('.ew-recent-chat, .home-chat-item').first().click()
  await expect.poll(place(page)).toBe('chat')
}

/** A real finger, which keeps its own time: a busy machine does not make it slower. */
const fingerOn = async (page: Page) => {
  const browser = await page.context().newCDPSession(page)
  let timestamp = Date.now() / 1000
  let y = 0
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', x?: number) => {
    timestamp += 0.2
    return browser.send('Input.dispatchTouchEvent', { type, timestamp, touchPoints: x === undefined ? [] : [{ x, y }] })
  }
  return {
    async drag(from: number, to: number, height = 500) {
      y = height
      await send('touchStart', from)
      for (const x of [from + 30, to]) await send('touchMove', x)
    },
    move: (x: number) => send('touchMove', x),
    lift: () => send('touchEnd'),
  }
}

journey('roles are made, changed, put to sleep and deleted in the roster', 'ios', async ({ start }) => {
  const page = await start()
  await storeChats(page, [
    { role: { name: '沈砚' }, title: '旧地图册', messages: TALK },
    { role: { name: '林' }, messages: [] },
  ])
  const roster = page.locator('#home-role-list')
  const manage = async (name: string, action: string) => {
    await roster.locator('.home-role', { hasText: name }).getByLabel('管理角色').click()
    await page.locator('.sheet.show').getByText(action).click()
  }
  await tab(page, '触点')
  await page.locator('#home-roster-entry').click()
  const add = page.locator('#home-roster-add')
  // The form takes its time, and the thumb does not.
  await add.evaluate((button: HTMLElement) => {
    for (const _ of [1, 2]) button.click()
  })
  await page.locator('#agent-config-cancel').dblclick()
  await roster.locator('.active').getByText('沈砚').waitFor()
  await expect.poll(() => roster.locator('.home-role').count()).toBe(2)

  await add.click()
  await page.locator('#ov-agent-config.show').waitFor()
  await page.getByLabel('TA 的名字').fill('小满')
  await page.getByText('保存当前角色').click()
  await roster.locator('.active').getByText('小满').waitFor()
  expect(await page.locator('#home-atmos-avatar').textContent()).toContain('小')
  expect(await page.locator('.home-chat-item').count()).toBe(0)
  await page.locator('.ew-recent-chat', { hasText: '和小满还没有对话' }).waitFor({ state: 'attached' })

  await manage('小满', '休眠 TA')
  await roster.getByText('沈砚').click()
  await page.getByText('已经切换到 沈砚').waitFor()
  await roster.getByText('轻点进入对话').click()
  await page.locator('#messages').getByText('在吗').waitFor()
  await page.locator('#btn-home').click()

  await manage('林', '休眠 TA')
  await roster.getByText('休眠中的角色 · 2').click()
  await roster.locator('.active').getByText('沈砚').waitFor()
  const remove = async (name: string) => {
    await manage(name, '删除角色')
    await page.getByRole('alertdialog').getByText('包括你自己写的日记').waitFor()
    await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).click()
    await page.getByText(`已删除 ${name}`).waitFor()
  }
  await remove('林')
  expect(await page.locator('#messages').getByText('在吗').count(), 'the open chat of another role stays').toBe(1)
  await remove('沈砚')
  await manage('小满', '删除角色')
  await page.locator('.dialog.show').getByRole('button', { name: '删除' }).click()
  await page.getByText('至少要保留一个角色').waitFor()
  await page.locator('#home-roster-back').click()
  await tab(page, '耳边')
  await page.locator('.ew-recent-chat', { hasText: '还没有对话' }).waitFor()
})

journey('the chat list shows what is unread in every row, names as text, and the day', 'web', async ({ start }) => {
  const page = await start()
  await storeChats(page, [{ role: { name: HOSTILE, avatar: `x${HOSTILE}` }, title: HOSTILE, messages: TALK }])
  // A second chat, which nobody answers: the first one moves down.
  await page.evaluate(() => window.MorvikAgent.chatStream({ message: '新的' }).catch(() => {}))
  await page.reload()
  const rows = page.locator('.home-chat-item')
  await rows.nth(1).getByText(HOSTILE).last().waitFor()
  expect(await page.locator('#vemo-home [onerror]').count()).toBe(0)
  // Only what a finger can reach is really seen.
  await rows.nth(1).locator('.badge').click({ trial: true })

  await rows.nth(1).click()
  await page.locator('#btn-home').click()
  await expect.poll(place(page)).toBe('vemo-home')
  await expect.poll(() => rows.nth(1).locator('.badge').isVisible()).toBe(false)

  await page.clock.setSystemTime(Date.now() + 86_400_000)
  await page.evaluate(() => window.MorvikAgent.saveSettings({ character: { name: '沈砚' } }))
  await rows.first().getByText('沈砚').waitFor()
  await rows.first().getByText('昨天').waitFor()
})

for (const platform of ['android', 'ios'] as const) {
  journey('a finger takes the chat away, whatever happens under it', platform, async ({ start }) => {
    const page = await start()
    await storeChats(page, [
      { role: { name: '沈砚' }, messages: TALK },
      { role: { name: '小满' }, messages: [{ content: '开摊了' }] },
    ])
    const finger = await fingerOn(page)
    const chatLeft = async () => Math.round((await page.locator('#topbar').boundingBox())!.x)
    await openChat(page)

    await finger.drag(10, 110)
    await expect.poll(chatLeft).toBe(100)
    await finger.lift()
    await expect.poll(place(page)).toBe('chat')
    expect(await chatLeft()).toBe(0)

    // A notification opens another chat while the finger drags.
    await finger.drag(10, 80)
    await expect.poll(chatLeft).toBe(70)
    await page.evaluate(() =>
      window.dispatchEvent(new CustomEvent('morvik-open-conversation', { detail: { conversationId: 'chat1' } })),
    )
    await page.locator('#messages').getByText('开摊了').waitFor()
    await expect.poll(place(page)).not.toContain('gest')
    await finger.move(250)
    await finger.lift()
    await expect.poll(place(page)).toBe('chat')

    // What the finger came down on is drawn anew, as a growing reply is.
    await page.evaluate(() => {
      const words = document.querySelector('#chat')!.appendChild(document.createElement('p'))
      words.style.cssText = 'position: fixed; inset: 400px 0 0'
      words.addEventListener('touchmove', () => setTimeout(() => words.remove()))
    })
    await finger.drag(30, 100)
    await page.locator('#chat > p').waitFor({ state: 'detached' })
    await finger.move(250)
    await finger.lift()
    await expect.poll(place(page)).toBe('vemo-home')
    await tab(page, '我的')
    await page.locator('#settings-hub-roles').getByText('2').waitFor()
  })
}

journey('a finger at the edge leads back one step at a time', 'ios', async ({ start }) => {
  const page = await start()
  const finger = await fingerOn(page)
  const swipe = async (to: number) => {
    await finger.drag(10, to)
    await finger.lift()
  }
  await tab(page, '触点')
  await page.locator('#home-roster-entry').click()
  await page.locator('#home-imprint').dispatchEvent('click')
  await page.locator('#imprint-history').click()
  await page.locator('#imprint-past').waitFor()
  await swipe(60)
  expect(await page.locator('#imprint-past').isVisible()).toBe(true)
  for (const layer of ['#imprint-past', '#imprint-page', '#home-roster']) {
    expect(await page.locator(layer).isVisible()).toBe(true)
    await swipe(250)
    await page.locator(layer).waitFor({ state: 'hidden' })
  }
})

journey('the back button closes one thing at a time, and the app last', 'android', async ({ start }) => {
  const page = await start()
  await storeChats(page, [{ role: { name: '沈砚' }, messages: TALK }])
  const back = () => page.evaluate(() => window.simulatedPhone!.pressBack())
  // A closed app answers no questions, so its calls are noted on their way to the phone.
  const ends: string[] = []
  page.on('request', (request) => ends.push(...(request.postData()?.match(/exitApp|minimizeApp/) ?? [])))
  const closes = async (selector: string) => {
    await page.locator(selector).waitFor()
    await back()
    await page.locator(selector).waitFor({ state: 'hidden' })
  }

  await openChat(page)
  await page.locator('#btn-menu').click()
  await closes('#ov-chat-more')
  await closes('#topbar')

  await tab(page, '触点')
  await page.locator('#home-roster-entry').click()
  // The second sheet comes while the first is still on its way out.
  await page.evaluate(() => {
    for (const selector of ['.home-role .icon-button', '.action-sheet [data-close]', '.home-role .icon-button'])
      document.querySelector<HTMLElement>(selector)!.click()
  })
  await expect.poll(() => page.locator('.action-sheet').count()).toBe(1)
  await page.getByText('资料设置').click()
  await page.locator('#home-role-detail').getByText('角色、头像与模型').click()
  await page.getByLabel('TA 的名字').fill('沈大夫')
  await back()
  await closes('[role=alertdialog]')
  expect(await page.getByLabel('TA 的名字').inputValue()).toBe('沈大夫')
  await page.getByLabel('TA 的名字').fill('沈砚')
  for (const layer of ['#ov-agent-config', '#home-role-detail', '#home-roster']) await closes(layer)

  await page.locator('#home-world-map').dispatchEvent('click')
  await page.locator('#android-city .ct-tabs .tab').first().click()
  for (const layer of ['#android-city .ct-sheet', '#android-city']) await closes(layer)
  await page.locator('#home-diary').dispatchEvent('click')
  await page.getByText('写一页').click()
  for (const layer of ['#ios-journal .jn-sheet', '#ios-journal']) await closes(layer)
  await page.locator('#home-moments-entry').dispatchEvent('click')
  await page.locator('#mp-compose-open').click()
  for (const layer of ['#mp-compose-panel', '#moments-page']) await closes(layer)

  // What is still being written would be lost with the app, in whichever chat.
  const model = await startModelService()
  await connect(page, model)
  const { answer, letGo } = heldBack({ text: '我一直在写。' })
  model.script(to('在吗', answer))
  await tab(page, '耳边')
  await openChat(page)
  await say(page, '在吗')
  await page.locator('.live-typing').waitFor()
  await closes('#topbar')
  await page.locator('#home-new-chat').click()
  await closes('#topbar')
  expect(ends).toEqual([])
  await back()
  await expect.poll(() => ends).toEqual(['minimizeApp'])
  letGo()
  await expect
    .poll(async () => {
      await back()
      return ends
    })
    .toContain('exitApp')
  await model.close()
})

journey('a browser’s back button takes one step at a time, too, and leaves from the home', 'web', async ({ start }) => {
  const page = await start()
  await storeChats(page, [{ role: { name: '沈砚' }, messages: TALK }])
  await openChat(page)
  await page.locator('#btn-menu').click()
  await page.locator('#ov-chat-more').waitFor()
  await page.evaluate(() => {
    history.pushState = () => {
      throw Error('browsers pass over a step that no tap has made')
    }
  })
  await page.goBack()
  await page.locator('#ov-chat-more').waitFor({ state: 'hidden' })
  await page.goForward()
  await expect.poll(place(page)).toBe('chat')
  await page.goBack()
  await expect.poll(place(page)).toBe('vemo-home')
  const home = page.url()
  await page.goBack()
  await expect.poll(() => page.url()).not.toBe(home)
})

journey('the newest chat has a card, and all chats a page of their own', 'ios', async ({ start }) => {
  const page = await start()
  await storeChats(page, [{ role: { name: '沈砚' }, title: '旧地图册', messages: [{ content: HOSTILE }] }])
  await page.locator('.ew-recent-chat').getByText(`你：${HOSTILE}`).waitFor()
  await page.locator('.ear-w [data-act=all]').click()
  await page.locator('#ios-recent-page.open #home-chat-list').getByText('旧地图册').click()
  await page.locator('#messages').getByText(HOSTILE).waitFor()
  expect(await page.locator('#ios-recent-page.open').count()).toBe(0)
})
