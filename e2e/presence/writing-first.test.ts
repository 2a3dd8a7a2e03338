import type { Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import { connect, goHome, openFromHome, say, to } from '../chatting'
import { journey } from '../journey'
import { storeChats } from '../stored-chats'

const HOUR = 3_600_000

/** In one go with the absence: while the page is open, the app notes every half minute that the user is there. */
const comeBack = (page: Page, hoursAway = 0) =>
  page.evaluate((ms) => {
    if (ms) localStorage.setItem('vemo_last_seen', String(Date.now() - ms))
    document.dispatchEvent(new Event('visibilitychange'))
  }, hoursAway * HOUR)

/** Runs in the page. The banner's six seconds must not run out on a busy computer. */
const holdBanner = () => {
  const later = window.setTimeout.bind(window)
  Object.assign(window, { setTimeout: (task: () => void, ms: number) => later(task, ms === 6000 ? 600_000 : ms) })
}

const startService = async () => {
  const service = await startModelService()
  onTestFinished(() => service.close())
  return service
}

journey('a check-in appears in the open chat, and as unread at home and in the roster', 'web', async ({ start }) => {
  const page = await start()
  await storeChats(page, [
    { role: { name: '沈砚' }, messages: [{ content: '我去忙了' }] },
    { role: { name: '阿宁' }, messages: [] },
  ])
  const announce = (line: string) =>
    page.evaluate(async (lastScheduledLine) => {
      const { checkIn } = window.MorvikAgent.getSettings()
      const announced = { lastScheduledLine, lastScheduledAt: Date.now() }
      await window.MorvikAgent.saveSettings({ checkIn: { ...checkIn, enabled: true, ...announced } })
    }, line)
  await openFromHome(page)
  await announce('你去哪了？')
  await comeBack(page, 3)
  await page.locator('#messages').getByText('你去哪了？').waitFor()
  await page.locator('#messages').getByText('TA 来查岗了').waitFor()

  await goHome(page)
  await announce('我在等你')
  await comeBack(page, 3)
  await page.locator('[data-unread-badge="conv:chat0"]').waitFor()

  // Of a role that is not the active one the dots lead to its chat.
  const tabDot = page.locator('.home-tab .badge')
  expect(await tabDot.isVisible()).toBe(false)
  await page.evaluate(() => window.MorvikAgent.switchProfile('role1'))
  await tabDot.waitFor()
  const letSleep = (dormant: boolean) =>
    page.evaluate((dormant) => {
      const [writer, ...others] = window.MorvikAgent.getProfiles()
      const profiles = [{ ...writer!, character: { ...writer!.character, dormant } }, ...others]
      return window.MorvikAgent.saveSettings({ profiles }).then(() => {})
    }, dormant)
  // A role that was put to sleep would call the user there for ever.
  await letSleep(true)
  await tabDot.waitFor({ state: 'hidden' })
  await letSleep(false)
  await tabDot.click()
  await page.locator('#home-roster-entry .badge').click()
  const role = page.locator('.home-role', { hasText: '沈砚' })
  await role.locator('.badge').click()
  await role.getByText('当前', { exact: true }).waitFor()
  await role.click()
  await page.locator('#messages').getByText('我在等你').waitFor()
  await goHome(page)
  await role.locator('.badge').waitFor({ state: 'hidden' })
})

journey('the guard takes the user to its chat, under a banner that unfolds and goes', 'web', async ({ start }) => {
  const service = await startService()
  const page = await start()
  const name = '<b>沈砚</b>'
  await storeChats(page, [
    { role: { name }, messages: [{ content: '等我一下' }] },
    { role: { name: '阿宁' }, messages: [] },
  ])
  await connect(page, service)
  await page.evaluate(() => window.MorvikAgent.switchProfile('role1'))
  await connect(page, service)
  await page.locator('[data-conv-id="chat1"]').click()
  await say(page, '你好')
  await page.locator('#composer:not(.answering)').waitFor()
  await page.evaluate(() => window.MorvikAgent.setElevatedGuard({ characterId: 'role0' }))

  // It waits while words stand in a form. The check-in comes after it, and so tells that it has been asked.
  await page.evaluate(async () => {
    const { checkIn } = window.MorvikAgent.getSettings()
    await window.MorvikAgent.saveSettings({ checkIn: { ...checkIn, enabled: true } })
  })
  await page.locator('#messages').getByText('你好', { exact: true }).tap()
  await page.locator('#messages').getByRole('button', { name: '编辑' }).tap()
  await page.locator('#edit-message-input').fill('改到一半')
  // The start's own look at what is due may come only now, and is to miss nobody.
  await page.evaluate((ms) => localStorage.setItem('vemo_last_seen', String(Date.now() + ms)), 4 * HOUR)
  await page.clock.setSystemTime(Date.now() + 4 * HOUR)
  await page.evaluate(holdBanner)
  await comeBack(page, 4)
  await page.locator('#messages').getByText('TA 来查岗了').waitFor()
  await page.keyboard.press('Escape')
  await comeBack(page)
  const banner = page.locator('#guard-toast.show')
  await banner.waitFor({ state: 'attached' })
  expect(await page.locator('#guard-toast-name').textContent()).toBe(name)
  expect(await page.locator('#messages').textContent()).toContain('跟阿宁聊得很开心吧？')
  await banner.dispatchEvent('click')
  expect(await banner.getAttribute('aria-expanded')).toBe('true')

  const swipeUp = async (px: number) => {
    await banner.dispatchEvent('touchstart', { changedTouches: [{ identifier: 0, clientY: 100 }] })
    await banner.dispatchEvent('touchend', { changedTouches: [{ identifier: 0, clientY: 100 - px }] })
    return banner.count()
  }
  expect([await swipeUp(50), await swipeUp(61)]).toEqual([1, 0])
})

journey('whoever comes back and writes at once gets one answer, which knows of it', 'web', async ({ start }) => {
  const service = await startService()
  const page = await start()
  await storeChats(page, [{ role: { name: '沈砚' }, messages: [{ content: '我去忙了' }] }])
  await connect(page, service)
  service.script(to('系统事件', { text: '忽然想你了', breaks: 'silence' }))
  // Not sooner: the start looks for itself what is due.
  await page.evaluate(() => window.MorvikAgent.saveSettings({ character: { nextProactiveAt: 1 } }).then(() => {}))
  await comeBack(page)
  await expect.poll(() => service.requests.filter(({ body }) => body.tools).length).toBe(1)
  await openFromHome(page)
  service.script(to('我回来啦', { text: '欢迎回来。' }))
  await say(page, '我回来啦')
  await page.locator('#messages').getByText('欢迎回来。').waitFor()
  expect(await page.locator('#messages > *').allInnerTexts()).toEqual([
    expect.stringContaining('我去忙了'),
    expect.stringContaining('我回来啦'),
    expect.stringContaining('欢迎回来。'),
  ])
})
