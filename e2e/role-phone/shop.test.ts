import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { journey } from '../journey'
import { toast } from '../steps'
import { storeChats } from '../stored-chats'

const HOSTILE = '"><img src=x onerror="throw 1">'

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first()

journey("the user lists a product on a role's phone, gives it a photo and checks it out", 'web', async ({ start }) => {
  const page = await start()
  await storeChats(page, [{ role: { name: '沈砚', phonePasscode: '1111' }, messages: [] }])
  await page.evaluate(() => window.MorvikAgent.saveSettings({ aiPhoneEnabled: true }))
  await page.locator('[data-home-page="home-touch"]').click()
  await page.locator('#home-roster-entry').click()
  await button(page, 'TA 的手机').click()
  await page.locator('#phone-page.show .ph-keys').waitFor()
  await page.keyboard.type('1111')
  await page.locator('#ph-app-shop').click()

  const cards = page.locator('.shop-card')
  const scrollDown = () => page.locator('.shop-page').evaluate((list) => list.scrollBy(0, 2000))
  await expect.poll(() => scrollDown().then(() => cards.count())).toBeGreaterThan(100)
  await button(page, '全部').click()

  await button(page, '+ 上架').click()
  await button(page, '上架').click()
  await toast(page, '商品名称不能为空')
  await page.getByLabel('商品名称').fill(HOSTILE)
  await page.getByLabel('价格').fill('12')
  await button(page, '上架').dblclick()
  await toast(page, '已上架')

  // Listed products come last, far below the others.
  const listed = cards.filter({ hasText: HOSTILE })
  await expect
    .poll(() => listed.evaluate((card) => card.getBoundingClientRect().bottom < window.innerHeight - 100))
    .toBe(true)
  const choosing = page.waitForEvent('filechooser')
  await listed.getByTitle('传图').click()
  await (await choosing).setFiles('public/shop-photos/necklace-moon.jpg')
  await listed.locator('img[src^="data:image/jpeg"]').waitFor()

  await listed.locator('.shop-add').dblclick()
  await page.locator('.shop-tabs .badge', { hasText: '2' }).click()
  await page.locator('.shop-checkout', { hasText: '¥24.00' }).getByText('结算(2)').click()
  await toast(page, '购买成功')
  await page.getByText('购物车是空的').waitFor()
  expect(await page.locator('.shop-checkout, .shop-tabs .badge').count()).toBe(0)
})

journey("the user's own wallet and cart show on the home", 'android', async ({ start }) => {
  const page = await start()
  await page.locator('[data-home-page="home-settings"]').click()
  await page.locator('#home-wallet').click()
  await page.locator('#user-alipay-input').fill('52.5')
  await page.locator('#user-alipay-save').click()
  await toast(page, '支付宝余额已保存')
  // Money that moves behind the open wallet must not be undone by the next save.
  await page.evaluate(() => {
    const { simulateTransfer, getSettings } = window.MorvikAgent
    return simulateTransfer({ profileId: getSettings().activeProfileId, amount: 2 })
  })
  expect(await page.locator('#user-alipay-input').inputValue()).toBe('50.5')
  await page.keyboard.press('Escape')
  await page.getByText('¥50.50 · 模拟钱包').waitFor()

  await page.locator('#home-user-shop').click()
  await page.locator('#user-shop-products button').first().dblclick()
  await button(page, '购物车(2)').click()
  await page.getByText('合计 ¥378.00').waitFor()
  await button(page, '少一件').click()
  await page.locator('#user-shop-close').click()
  await page.getByText('购物车 1 件').waitFor()
})
