import { expect } from 'vitest'
import { journey, waitForHome } from '../journey'
import { storeChats } from '../stored-chats'

for (const platform of ['web', 'android', 'ios'] as const) {
  journey('the app starts', platform, async ({ start }) => {
    await start()
  })
}

journey('a second tab waits, and goes on when the first one closes', 'web', async ({ start, visit }) => {
  const first = await start()
  const second = await visit()
  await second.locator('#boot-status', { hasText: 'Vemo 已经在另一个页面里打开了。' }).waitFor()
  for (let tabs = 0; tabs < 5; tabs++) await second.keyboard.press('Tab')
  expect(await second.evaluate(() => document.activeElement?.tagName), 'nothing below is in reach').toBe('BODY')
  await first.close()
  await waitForHome(second)
  await second.locator('#home-new-chat').click()
})

for (const [platform, resumes] of [
  ['web', true],
  ['ios', true],
  ['android', false],
] as const) {
  journey(`whoever comes back soon ${resumes ? 'is in the last chat' : 'is at home'}`, platform, async ({ start }) => {
    const page = await start()
    await storeChats(page, [{ role: { name: '林' }, messages: [{ content: '晚安' }] }])
    await page.locator('.home-chat-item').dispatchEvent('click')
    await page.locator('body:not(.vemo-home) #messages', { hasText: '晚安' }).waitFor()
    await page.reload()
    await waitForHome(page)
    expect(await page.locator('body:not(.vemo-home) #messages', { hasText: '晚安' }).isVisible()).toBe(resumes)
  })
}

journey('a tab that only waited leaves the last chat alone', 'web', async ({ start, visit }) => {
  const first = await start()
  const last = JSON.stringify({ conv: 'chat0', inChat: true, at: Date.now() })
  await first.evaluate((text) => localStorage.setItem('vemo_last_session', text), last)
  const second = await visit()
  await second.getByText('关掉那一页').waitFor()
  await second.reload()
  expect(await second.evaluate(() => localStorage.getItem('vemo_last_session'))).toBe(last)
})
