import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { waitForHome } from './journey'

/** 沈砚 is the role who writes; another one is active when the app is left. */
export const meet = async (page: Page) => {
  const { activeProfileId } = await page.evaluate(async () => {
    const settings = await window.MorvikAgent.saveSettings({ character: { name: '沈砚' } })
    await window.MorvikAgent.createProfile({ character: { name: '阿宁' } })
    return settings
  })
  return activeProfileId
}

export const leave = (page: Page) =>
  page.evaluate(() => window.simulatedPhone!.do('setBackground', { background: true }))
export const notifications = async (page: Page) =>
  JSON.stringify(await page.evaluate(() => window.simulatedPhone!.do('notifications')))
export const tap = (page: Page) => page.evaluate(() => window.simulatedPhone!.do('tapNotification', {}))

export const standsInChatWith = async (page: Page, text: string) => {
  await page.locator('#messages').getByText(text).waitFor()
  await page.locator('#agent-name-top').getByText('沈砚').waitFor()
  expect(await page.locator('#messages').getByText(text).count()).toBe(1)
}

/** The tap comes when no page listens, and starts the app. */
export const startByTap = async (page: Page, platform: 'android' | 'ios') => {
  const { href } = new URL(page.url())
  await page.goto('about:blank')
  const handAtPhone = [{ id: 0, plugin: 'Hand', method: 'tapNotification', options: {} }]
  await page.request.post(new URL(`/_phone/${platform}/messages?0`, href).href, { data: handAtPhone })
  await page.goto(href)
  await waitForHome(page)
}
