import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import type { AppLockController } from '#src/runtime/controllers'
import { goHome, openByNotification, openFromHome, words } from '../chatting'
import { journey, waitForHome } from '../journey'
import { toast } from '../steps'
import { storeChats } from '../stored-chats'

const settings = (page: Page) => page.evaluate(() => window.MorvikAgent.getSettings())

const openSettings = async (page: Page) => {
  await page.locator('[data-home-page="home-settings"]').click()
  await page.locator('#home-settings-gear').click()
}

journey('the desire meter waits for an adult, and nobody is asked beside a minor', 'android', async ({ start }) => {
  const page = await start()
  await storeChats(page, [
    { role: { name: '小禾', prompt: '我今年 15 岁' }, messages: words(2) },
    { role: { name: '林' }, messages: words(4) },
  ])
  await page.evaluate(() => sessionStorage.clear())
  const question = page.locator('.dialog.show', { hasText: '年满 18 岁' })
  await openFromHome(page)
  await page.getByText('第 1 句话').waitFor()
  expect(await question.count()).toBe(0)

  await openByNotification(page, 'chat1')
  await question.getByText('取消').click()
  await toast(page, '未确认年满 18 岁前不会启用')
  await page.getByRole('button', { name: '心绪', exact: true }).click()
  await page.locator('#embodied-status').getByText('亲近').waitFor()
  expect(await page.locator('#embodied-status').getByText('欲望').isVisible()).toBe(false)
  await goHome(page)
  await openSettings(page)
  await page.locator('#home-talk summary').click()
  const desire = page.locator('#desire-toggle')
  await desire.click()
  await question.getByText('取消').click()
  await expect.poll(() => desire.isChecked()).toBe(false)

  await desire.click()
  await question.getByRole('button', { name: '确定' }).click()
  await toast(page, '已打开欲望系统')
  await page.locator('#desire-explicit').selectOption('subtle')
  await toast(page, '含蓄')
  expect(await desire.isChecked()).toBe(true)
  const meters = await page.evaluate(() => ['role0', 'role1'].map(window.MorvikAgent.getDesireState))
  expect(meters).toMatchObject([null, { explicitness: 'subtle' }])
  await page.evaluate(() => window.MorvikAgent.switchProfile('role0'))
  await page.locator('#desire-explicit').waitFor({ state: 'hidden' })
})

journey('the companion panel keeps what is set, and says what the phone allows', 'android', async ({ start }) => {
  const page = await start()
  await storeChats(page, [{ role: { name: '<i>林</i>' }, messages: words(2) }])
  await openSettings(page)
  const atNight = page.getByText('主动消息夜里也会来')
  await page.locator('#home-proactive-settings').click()
  await atNight.waitFor()
  await page.getByRole('dialog', { name: '主动频率' }).getByRole('button', { name: '取消' }).click()
  await page.locator('#home-possess-settings').click()
  await page.locator('#home-usage-perm', { hasText: '未授权' }).click()
  for (const background of [true, false]) {
    await page.evaluate((to) => window.simulatedPhone!.do('setBackground', to), { background })
  }
  await page.locator('#home-usage-perm', { hasText: '已授权' }).waitFor()

  await page.locator('#jealousy-toggle').click()
  await page.locator('#jealousy-missing', { hasText: '无障碍权限未开启' }).click()
  await page.locator('#jealousy-missing').waitFor({ state: 'detached' })
  const minutes = page.locator('#jealousy-minutes')
  for (const tooMany of ['999', '5000']) {
    await minutes.fill(tooMany)
    await minutes.blur()
    await expect.poll(() => minutes.inputValue()).toBe('480')
  }
  await page.locator('#elevated-guard-select').selectOption({ label: '<i>林</i>' })
  await page.locator('#elevated-guard-why').click()
  await page.getByText('主角色「<i>林</i>」还没配 API Key').waitFor()
  await page.locator('#sleep-schedule-toggle').click()
  await page.locator('#sleep-end-day', { hasText: '次日' }).waitFor()
  await page.locator('#sleep-start').fill('01:00')
  await page.locator('#sleep-crossday-hint').waitFor({ state: 'hidden' })
  await page.locator('#possess-close').click()

  // A server that never took the phone in plans nothing: the phone still does.
  const serverPush = { enabled: true, baseUrl: '', token: '', showPreview: false }
  await page.evaluate((serverPush) => window.MorvikAgent.saveSettings({ serverPush }), serverPush)
  await page.locator('#home-proactive-settings').click()
  await page.getByText('安卓会自动安排后台主动消息').waitFor()
  expect(await atNight.count()).toBe(0)
  await page.locator('#proactive-min-hours').fill('6')
  await page.locator('#proactive-max-hours').fill('3')
  await page.locator('#proactive-save').click()
  await toast(page, '主动频率已保存')
  await page.reload()
  await waitForHome(page)
  expect(await settings(page)).toMatchObject({
    jealousy: { enabled: true, minutes: 480 },
    elevatedGuard: { characterId: 'role0' },
    possessSleep: { scheduleEnabled: true, start: '01:00', end: '08:00' },
    proactive: { messageMinHours: 6, messageMaxHours: 6, momentsMode: 'daily' },
  })
})

journey('the message center keeps its tab; the reason of a lock stays text', 'android', async ({ start }) => {
  const page = await start()
  await storeChats(page, [{ role: { name: '林' }, messages: words(2) }])
  await openSettings(page)
  await page.locator('#msg-access-toggle').click()
  await toast(page, 'TA 现在能看到你的消息通知了')
  await page.locator('#home-possess-settings').click()
  await page.locator('#home-media-perm').click()
  await page.locator('#possess-close').click()
  await page.locator('#home-settings-full-back').click()
  await page.locator('[data-home-page="home-ear"]').click()
  await page.locator('#home-message-center').click()
  const center = page.locator('#ov-message-center')
  await center.getByText('牙医').waitFor()
  await center.getByRole('button', { name: '微信' }).click()
  await center.getByRole('button', { name: '刷新' }).click()
  await center.getByText('妈妈').waitFor()
  expect(await center.locator('li').count()).toBe(1)
  await page.keyboard.press('Escape')

  await openFromHome(page)
  const lock = (active: boolean) =>
    page.evaluate((active) => {
      const getConversationLock = async () => ({ active, remainingSeconds: 61, reason: '<b>陪我</b>' })
      window.MorvikAgent.registerAppLockController({ getConversationLock } as unknown as AppLockController)
      window.dispatchEvent(new CustomEvent('morvik-lockdown-changed'))
    }, active)
  await lock(true)
  await page.locator('#lockdown-banner', { hasText: '原因：<b>陪我</b>，将在 2 分钟后' }).waitFor()
  await lock(false)
  await page.locator('#lockdown-banner').waitFor({ state: 'hidden' })
})

journey('the notification that starts the app wins over the chat that was open', 'ios', async ({ context, start }) => {
  const page = await start()
  await storeChats(page, [
    { role: { name: '林' }, messages: words(2) },
    { role: { name: '苏' }, messages: [{ content: '该喝水了', role: 'assistant' }] },
  ])
  expect(await page.locator('#home-message-center, #msg-access-toggle').count()).toBe(0)
  await openFromHome(page)
  await page.locator('#messages').getByText('第 1 句话').waitFor()
  await context.addInitScript(() =>
    document.addEventListener('readystatechange', () => {
      if (document.readyState !== 'interactive') return
      const data = { notification: { extra: { conversationId: 'chat1' } } }
      void window.simulatedPhone!.do('emit', {
        plugin: 'LocalNotifications',
        name: 'localNotificationActionPerformed',
        data,
      })
    }),
  )
  await page.reload()
  await waitForHome(page)
  await page.locator('#messages').getByText('该喝水了').waitFor()
})
