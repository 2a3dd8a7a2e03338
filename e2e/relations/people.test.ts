import { expect } from 'vitest'
import { journey } from '../journey'

/** A round red sticker: its corners are clear. */
const drawSticker = (): string => {
  const canvas = document.createElement('canvas')
  canvas.width = 2000
  canvas.height = 1500
  const context = canvas.getContext('2d')!
  context.fillStyle = 'red'
  context.arc(1000, 750, 400, 0, 7)
  context.fill()
  return canvas.toDataURL('image/png').split(',')[1]!
}

const sizeAndCorner = (image: HTMLImageElement) => {
  const context = document.createElement('canvas').getContext('2d')!
  context.drawImage(image, 0, 0)
  return [image.naturalWidth, image.naturalHeight, ...context.getImageData(0, 0, 1, 1).data]
}

journey('a newcomer says who they are', 'web', async ({ start }) => {
  const page = await start()
  await page.locator('[data-home-page=home-settings]').click()
  await page.locator('#home-user-profile').click()
  const buffer = Buffer.from(await page.evaluate(drawSticker), 'base64')
  const field = page.locator('#user-profile-avatar-file')
  await field.setInputFiles({ name: 'a.txt', mimeType: 'text/plain', buffer })
  await page.getByText('请选择图片文件').waitFor()
  await field.setInputFiles({ name: 'a.png', mimeType: 'image/png', buffer })
  const face = page.locator('#user-profile-avatar-preview img')
  await face.waitFor()
  expect(await face.evaluate(sizeAndCorner)).toEqual([640, 480, 255, 255, 255, 255])

  await page.locator('#user-profile-name').fill(' 阿宁 ')
  await page.locator('#user-profile-cancel').click()
  await page.getByText('继续编辑').click()
  await page.locator('#user-profile-save').click()
  await page.getByText('User 设定已保存').waitFor()
  expect(await page.locator('#home-user-entry-name').textContent()).toBe('阿宁')
})

journey('what is between people is kept, and nothing half written is lost unasked', 'web', async ({ start }) => {
  const page = await start()
  await page.evaluate(() => window.MorvikAgent.saveSettings({ userProfile: { name: '阿宁' } }))
  await page.locator('[data-home-page=home-settings]').click()
  await page.locator('#home-settings-gear').click()
  await page.locator('#home-relationships').click()
  for (const [left, type, right] of [
    ['阿宁', ' 室友 ', '<b>小满</b>'],
    ['阿宁', '', '沈砚'],
  ]) {
    await page.locator('#relationship-add').click()
    const link = page.locator('.people-link').last()
    await link.locator('.people-left').fill(left!)
    await link.locator('.people-type').fill(type!)
    await link.locator('.people-right').fill(right!)
  }
  await page.locator('#relationship-save').click()
  await page.getByText('有 1 条关系没写完').waitFor()
  await page.getByText('只保存写完的').click()
  await page.getByText('已保存 1 条关系').waitFor()
  expect(await page.evaluate(() => window.MorvikAgent.getSettings().relationships)).toMatchObject([
    { left: '阿宁', type: '室友', right: '<b>小满</b>', background: '' },
  ])
  expect(await page.locator('#home-relationships-count').textContent()).toBe('1 条')
})

journey('what two call each other belongs to the two', 'ios', async ({ start }) => {
  const page = await start()
  const open = () => page.locator('#home-detail-remarks').evaluate((cell: HTMLElement) => cell.click())
  await open()
  await page.locator('#remark-user-to-ai').fill(' 阿砚 ')
  await page.locator('#remark-ai-to-user').fill('  ')
  await page.locator('#remarks-save').click()
  await page.getByText('双向备注已保存').waitFor()
  const { userRemark, assistantRemark } = await page.evaluate(() => window.MorvikAgent.getSettings().character)
  expect([userRemark, assistantRemark]).toEqual(['阿砚', ''])

  await open()
  await page.locator('#ov-remarks.show').waitFor()
  await page.evaluate(() => window.MorvikAgent.createProfile())
  await page.locator('#ov-remarks:not(.show)').waitFor({ state: 'attached' })
})
