import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { journey, statusBarOf, waitForHome } from '../journey'

const worn = (page: Page) =>
  page.evaluate(() => {
    const { body, documentElement: root } = document
    return {
      theme: [body.dataset.theme, body.dataset.chatTheme],
      stored: ['vemo_theme', 'vemo_apple_refresh_v1'].map((key) => localStorage.getItem(key)),
      around: document.querySelector<HTMLMetaElement>('meta[name=theme-color]')!.content,
      scheme: root.style.colorScheme,
    }
  })

const choose = async (page: Page, label: string) => {
  await page.getByRole('button', { name: '我的' }).click()
  await page.getByRole('button', { name: '详细设置' }).click()
  await page.getByText('外观', { exact: true }).click()
  await page.getByRole('button', { name: label }).click()
}

journey('a theme dresses the app from the first paint on', 'web', async ({ start, context }) => {
  const page = await start()
  const white = { theme: ['minimal', 'minimal'], stored: ['minimal', '1'], around: '#f5f5f7', scheme: 'light' }
  expect(await worn(page)).toEqual(white)
  await choose(page, '银白柔光')
  expect(await worn(page)).toEqual({ ...white, theme: ['minimal', 'silver'], stored: ['silver', '1'] })
  await page.getByRole('button', { name: '暮星夜' }).click()
  const night = { theme: ['dusk', 'dusk'], stored: ['dusk', '1'], around: '#080f26', scheme: 'dark' }
  expect(await worn(page)).toEqual(night)
  await page.close()

  await context.addInitScript(() => {
    const watch = new MutationObserver(() => {
      if (!document.querySelector('#vemo-boot')) return
      document.documentElement.dataset.atFirst = document.body.dataset.theme
      watch.disconnect()
    })
    watch.observe(document, { childList: true, subtree: true })
  })
  const next = await start()
  expect(await worn(next)).toEqual(night)
  expect(await next.evaluate(() => document.documentElement.dataset.atFirst)).toBe('dusk')
})

journey(
  'without room to store anything a theme still changes, and the app starts',
  'web',
  async ({ start, context }) => {
    const first = await start()
    await choose(first, '山茶粉')
    await first.close()
    await context.addInitScript(() => {
      Storage.prototype.setItem = (key: string) => {
        if (key !== '__t') throw new DOMException('full', 'QuotaExceededError')
      }
    })
    const page = await start()
    expect((await worn(page)).theme[0]).toBe('camellia')
    await choose(page, '薄雾')
    expect(await worn(page)).toMatchObject({ theme: ['mist', 'mist'], around: '#eef4f8' })
  },
)

journey('an iPhone wears only what was made for it', 'ios', async ({ start }) => {
  const page = await start()
  await page.evaluate(() => localStorage.setItem('vemo_theme', 'sky'))
  await page.reload()
  await waitForHome(page)
  expect((await worn(page)).stored).toEqual(['chatblue', '1'])
})

journey('the status bar can be read on what lies behind it', 'android', async ({ start }) => {
  const page = await start()
  const style = () => statusBarOf(page)
  await expect.poll(style).toEqual({ style: 'LIGHT' })
  await page.locator('#home-star-map').dispatchEvent('click')
  await expect.poll(style).toEqual({ style: 'DARK' })
  await page.keyboard.press('Escape')
  await expect.poll(style).toEqual({ style: 'LIGHT' })
  await choose(page, '深海雾夜')
  await expect.poll(style).toEqual({ style: 'DARK' })
})

journey('the contact card of a theme keeps its number, the words their size', 'web', async ({ start }) => {
  const page = await start()
  await choose(page, 'iMessage 黑')
  await page.getByLabel('展示号码').fill(' 139 0000 1111 ')
  await page.getByLabel('气泡字体').fill('20')
  await page.getByText('iMessage 黑气泡字体：20px').waitFor()
  await page.reload()
  await waitForHome(page)
  await page.getByRole('button', { name: '新对话' }).click()
  await page.locator('#imsgblack-contact-card').getByText('139 0000 1111', { exact: true }).waitFor()
  expect(await page.evaluate(() => document.body.style.getPropertyValue('--imsgblack-bubble-size'))).toBe('20px')
})
