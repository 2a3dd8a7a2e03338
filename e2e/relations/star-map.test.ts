import { expect } from 'vitest'
import { journey } from '../journey'
import { endPage } from '../steps'

journey('two people light a star, look at it and let it go', 'android', async ({ start }) => {
  const openMap = async () => {
    const page = await start()
    await page.locator('[data-home-page=home-touch]').click()
    await page.locator('#home-star-map-touch').click()
    return page
  }
  const first = await openMap()
  await first.locator('#star-map-add').click()
  await first.locator('#smc-title').fill('第一场雪')
  await endPage(first)
  const page = await openMap()
  await page.getByText('这里还是一片安静的夜空。').waitFor()
  await page.locator('#star-map-add').click()
  expect(await page.locator('#smc-title').inputValue()).toBe('第一场雪')
  await page.locator('#smc-save').click()
  await page.getByText('正文不能为空').waitFor()
  await page.getByText('知道了').click()
  await page.locator('#smc-text').fill('在车站等了四十分钟。')
  await page.locator('#smc-date').fill('2026-01-20')
  await page.locator('#smc-tags').fill('冬天，车站、 <b>')
  const typed = await page.evaluate(() => ({ ...localStorage }))
  await page.locator('#smc-save').click()
  await page.getByText('1 颗星星').waitFor()

  await page.getByRole('button', { name: '第一场雪' }).click()
  const label = page.locator('.star-label')
  expect(await label.textContent()).toMatch(/^\s*第一场雪2026年1月20日 · 冬天 · 车站 · <b> · 点开看看/)
  // Beside the star there is only night.
  await page.locator('#star-map-sky').click({ position: { x: 5, y: 5 } })
  await label.waitFor({ state: 'detached' })
  await page.getByRole('button', { name: '第一场雪' }).click()
  await label.click()
  await page.locator('#smc-cancel').click()
  // The app ends before the phone has written down that the card is saved.
  await page.evaluate((texts) => Object.assign(localStorage, texts), typed)
  await endPage(page)
  const last = await openMap()
  await last.locator('#star-map-add').click()
  expect(await last.locator('#smc-title').inputValue()).toBe('')
  await last.locator('#smc-cancel').click()
  await last.getByRole('button', { name: '第一场雪' }).click()
  await last.locator('.star-label').click()
  await last.locator('#smc-delete').click()
  await last.locator('.dialog.show').getByText('删除', { exact: true }).click()
  await last.getByText('这里还是一片安静的夜空。').waitFor()
})
