import { readFileSync } from 'node:fs'
import { expect, onTestFinished } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import { openByNotification, to } from '../chatting'
import { journey, waitForHome } from '../journey'
import { leave, notifications, tap } from '../notified'
import { button, reads } from '../steps'
import { storeChats } from '../stored-chats'

journey("a role's room keeps what is written there, and nothing takes the words away", 'android', async ({ start }) => {
  const model = await startModelService()
  onTestFinished(model.close)
  const page = await start()
  await storeChats(page, [
    { role: { name: '沈砚' }, messages: [{ content: '早' }] },
    { role: { name: '阿宁' }, messages: [] },
  ])
  const provider = { type: 'openai-compatible', baseUrl: model.baseUrl, apiKey: 'x', model: 'practice' }
  await page.evaluate((provider) => window.MorvikAgent.saveSettings({ provider }), provider)
  await page.locator('[data-home-page="home-touch"]').tap()
  await page.locator('#home-world').tap()

  await button(page, '书柜').tap()
  const words = page.getByLabel('留在这间房里的记录')
  await words.fill('<b>县志里的河</b>')
  // The day is brought up to date, and the role changes its plans, while the user is writing.
  await page.evaluate(() => window.MorvikAgent.saveWorldSettings({ enabled: true }))
  await page.evaluate(() => window.dispatchEvent(new Event('vemo-android-life-changed')))
  expect(await words.inputValue()).toBe('<b>县志里的河</b>')
  const returnByNotification = async () => {
    await leave(page)
    await page.evaluate(() => window.simulatedPhone!.do('letRoleWrite', { text: '在忙吗' }))
    await expect.poll(() => notifications(page)).toContain('在忙吗')
    await tap(page)
  }
  for (const way of [
    () => page.keyboard.press('Escape'),
    () => openByNotification(page, 'chat0'),
    returnByNotification,
  ]) {
    await way()
    await button(page, '继续编辑').tap()
    await page.locator('.dialog').waitFor({ state: 'detached' })
  }
  await button(page, '保存记录').tap()
  await page.locator('.is-sheet').waitFor({ state: 'detached' })

  await button(page, '布置房间').tap()
  const photo = { name: 'a.jpg', mimeType: 'image/jpeg', buffer: readFileSync('public/rooms/room-wood.jpg') }
  await page.locator('.is-sheet [type=file]').setInputFiles(photo)
  await expect.poll(() => page.locator('.is-photo').evaluate((img: HTMLImageElement) => img.naturalHeight)).toBe(640)

  await button(page, '书柜').tap()
  await words.fill('<b>县志里的河</b>，第三章')
  model.script(to('想和你聊聊', { error: { status: 401, message: 'Invalid API key' } }))
  await button(page, '和他聊聊').tap()
  await reads(page, '.is-sheet .is-error', 'API Key 没有通过')
  model.script(to('想和你聊聊', { text: '读到第三章了。' }))
  await button(page, '和他聊聊').tap()
  await reads(page, '.is-sheet', '读到第三章了。')
  // One step back each: the sheet, then the room.
  await page.keyboard.press('Escape')
  await page.locator('.is-sheet').waitFor({ state: 'detached' })
  expect(await page.locator('.ispace.show').count()).toBe(1)
  await page.keyboard.press('Escape')
  await page.locator('.ispace.show').waitFor({ state: 'detached' })

  // Another role calls in the middle of a word.
  await page.locator('#home-world').tap()
  await button(page, '书柜').tap()
  await words.fill('第四章')
  await page.evaluate(() => window.MorvikAgent.switchProfile('role1'))
  await button(page, '保存记录').tap()
  await page.locator('.ispace.show').waitFor({ state: 'detached' })
  const notes = await page.evaluate(() => ['role0', 'role1'].map((id) => window.MorvikAgent.getLifeRoom!(id).reading))
  expect(notes).toEqual(['第四章', ''])
  await page.evaluate(() => window.MorvikAgent.switchProfile('role0'))

  await page.locator('[data-home-page="home-ear"]').tap()
  await page.locator('[data-conv-id="chat0"]').tap()
  await reads(page, '#messages', '我在你的房间记下了：<b>县志里的河</b>，第三章')
})

/** From now on nothing that the app writes is stored. Runs in the page. */
const stopStoring = () => {
  const bridge = (window as unknown as { Capacitor: { nativePromise(...call: unknown[]): Promise<unknown> } }).Capacitor
  const { nativePromise } = bridge
  const writes = ['writeFile', 'appendFile', 'set']
  bridge.nativePromise = (plugin, method, options) =>
    writes.includes(method as string) ? new Promise(() => {}) : nativePromise(plugin, method, options)
}

journey("a role's room does not wait for its day to be stored", 'ios', async ({ start }) => {
  const page = await start()
  await page.evaluate(() => window.MorvikAgent.saveWorldSettings({ enabled: true }))
  await page.evaluate(stopStoring)
  await page.evaluate(async () => {
    await window.VemoLifeRoom!.open()
    document.querySelector<HTMLElement>('[data-object="schedule"]')!.click()
  })
  await page.locator('.is-sheet .is-card').first().waitFor()
  await page.locator('.is-caption').filter({ hasNotText: '今天还没有可显示的日程' }).waitFor()
})

journey("what the user has in the calendar is told as that, not as the role's doing", 'android', async ({ start }) => {
  const page = await start()
  await page.evaluate(async () => {
    const dinner = { title: '和妈妈吃饭', startAt: Date.now(), endAt: Date.now() + 3_600_000 }
    await window.MorvikAgent.request('/calendar-events', { method: 'POST', body: JSON.stringify(dinner) })
    await window.MorvikAgent.saveWorldSettings({ enabled: true })
    await window.MorvikAgent.generateWorldTimelineNow()
  })
  await page.reload()
  await waitForHome(page)
  await page.locator('[data-home-page="home-touch"]').tap()
  await page.locator('#home-atmos-doing', { hasText: /^日历上：和妈妈吃饭$/ }).waitFor()
  expect(await page.locator('#home-atmos-tags').textContent()).not.toContain('你也在场')
  await page.locator('#home-world').tap()
  await reads(page, '.is-caption', '日历上：和妈妈吃饭')
})

journey('a role begins to live by the habits that were saved with it', 'web', async ({ start }) => {
  const page = await start()
  await page.locator('[data-home-page="home-touch"]').tap()
  await page.locator('#home-world').tap()
  await button(page, '去生活设置').tap()
  await page.locator('#world-enabled').tap()
  await page.locator('#world-home-location').fill('江边的小屋')
  // The day is due at once.
  await page.locator('#world-generation-time').fill('000')
  await button(page, '保存角色生活设置').tap()
  await reads(page, '#world-status', '已保存。到归档时间后会自动整理')
  expect(await page.locator('#world-generation-time').inputValue()).toBe('00:00')
  await button(page, '查看归档').tap()
  await reads(page, '#world-archive-moments li:first-child', '在江边的小屋')
  // Back as one came: over the settings.
  await page.locator('#world-archive-page [data-close]').tap()
  await page.locator('#world-page [data-close]').tap()
  await reads(page, '#home-world-status', '已启用')
})
