import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { journey } from './journey'

const status = (page: Page, hasText?: string) => page.locator('#boot-status', { hasText })
const bootGone = (page: Page) => page.locator('#vemo-boot').waitFor({ state: 'detached' })

const RETRY = '。点这里重试；反复出现请截图这行字发给开发者。'

for (const platform of ['web', 'android', 'ios'] as const) {
  journey('the app starts', platform, async ({ start }) => {
    await start()
  })
}

journey('a missing script is named, and a tap tries again', 'web', async ({ context, visit, errors }) => {
  await context.route('**/index-*.js', (route) => route.abort())
  const page = await visit()
  await status(page, `启动出错：资源加载失败，请检查网络后重试${RETRY}`).waitFor()
  await context.unroute('**/index-*.js')
  await status(page).click()
  await bootGone(page)
  expect(errors.splice(0).join()).toContain('SystemJS')
})
