import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import { connect, goHome, openByNotification, say } from '../chatting'
import { journey } from '../journey'
import { reads } from '../steps'

const openCell = async (page: Page, id: string) => {
  await page.locator('[data-home-page="home-settings"]').click()
  await page.locator(`#${id}`).click()
}

const done = (page: Page) => page.locator('.overlay.show').getByText('完成', { exact: true }).click()

const toyRunsAt = (page: Page, level: number) =>
  expect.poll(() => page.evaluate(() => window.simulatedPhone!.do('toyLevel'))).toBe(level)

journey('the toy obeys the slider and the role, and the stop button outlasts a failure', 'android', async (trip) => {
  const model = await startModelService()
  const page = await trip.start()
  await connect(page, model)
  await openCell(page, 'home-ble')
  await page.locator('.dialog.show').getByRole('button', { name: '确定' }).click()
  await page.locator('#ble-scan').click()
  await page.locator('.toy-device button').click()
  await reads(page, '#ble-status', '已连接：MONSTERPUB')
  await page.locator('#ble-intensity').fill('40')
  await toyRunsAt(page, 40)
  await page.locator('#ble-cap').fill('30')
  await toyRunsAt(page, 30)
  await page.locator('#ble-ai-toggle').click()
  await page.waitForFunction(() => window.MorvikAgent.getSettings().bleDevice.aiControlEnabled)
  await page.evaluate(() => window.MorvikAgent.chatStream({ message: '震动调到 25，60 秒' }))
  await reads(page, '#ble-ai-badge', 'AI 控制中 · 强度 25')

  await page.evaluate(() => window.simulatedPhone!.do('troubleToy', { trouble: 'fails a write' }))
  await page.locator('#ble-stop').click()
  await toyRunsAt(page, 0)
  await page.locator('#ble-intensity').waitFor({ state: 'detached' })
  await page.locator('#ble-stop').click()
  await page.locator('#ble-disconnect').click()
  await reads(page, '#ble-status', '未连接')

  await done(page)
  await page.evaluate(() => window.MorvikAgent.saveSettings({ userProfile: { background: '我今年 16 岁' } }))
  await page.locator('#home-ble').click()
  await reads(page, '.dialog.show', '身体层只给成年人')
  expect(await page.locator('#ov-ble-device.show').count()).toBe(0)
  await model.close()
})

journey('the back button closes the app after the toy has stopped and all is stored', 'android', async (trip) => {
  const page = await trip.start()
  await page.evaluate(async () => {
    const toy = window.MorvikAgent.getToyController()
    await toy.connect('5A:3E:00:00:90:00')
    await toy.setIntensity(30)
  })
  const sent: string[] = []
  page.on('request', (request) => sent.push(...(request.postData()?.match(/a098020000|刚写下的|exitApp/g) ?? [])))
  await page.evaluate(() => {
    void window.MorvikAgent.saveSettings({ userProfile: { background: '刚写下的' } })
    window.simulatedPhone!.pressBack()
  })
  await expect.poll(() => sent.includes('exitApp')).toBe(true)
  expect([...new Set(sent)].sort()).toEqual(['a098020000', 'exitApp', '刚写下的'])
  expect(sent.pop()).toBe('exitApp')
})

journey('what a role has locked, the user unlocks; a dead service is told above the chat', 'android', async (trip) => {
  const model = await startModelService()
  const page = await trip.start()
  await connect(page, model)
  await openCell(page, 'home-applock')
  await page.locator('#applock-authorise').click()
  await reads(page, '#applock-permission', '已授权')
  await page.locator('#applock-ai-toggle').click()
  await done(page)

  const conversationId = await page.evaluate(async () => {
    const { conversationId } = await window.MorvikAgent.chatStream({ message: '别让我刷<b>抖音</b>了' })
    return conversationId
  })
  await reads(page, '#home-applock-status', '已锁定 1 个')
  await openByNotification(page, conversationId)
  await say(page, '别让我走')
  await reads(page, '#lockdown-banner', '陪我把话说完')
  await page.evaluate(async () => {
    await window.simulatedPhone!.do('troubleAppLock', { trouble: 'dies' })
    await window.MorvikAgent.refreshAppLockStatus()
  })
  await page.locator('#applock-banner-open').click()
  await page.locator('#applock-banner').waitFor({ state: 'hidden' })

  await goHome(page)
  await openCell(page, 'home-applock')
  await reads(page, '#applock-locked', '<b>抖音</b>')
  await page.locator('#applock-unlock-all').click()
  await page.locator('#applock-locked').waitFor({ state: 'detached' })
  await page.locator('#lockdown-banner[hidden]').waitFor({ state: 'attached' })
  await done(page)

  await openByNotification(page, conversationId)
  await page.evaluate(() => window.MorvikAgent.getAppLockController()!.lockConversation(30, '陪我把话说完'))
  await page.locator('#lockdown-unlock').click()
  await page.locator('#lockdown-banner').waitFor({ state: 'hidden' })
  await model.close()
})
