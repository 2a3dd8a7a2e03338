import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import { openFromHome } from '../chatting'
import { journey } from '../journey'
import { storeChats } from '../stored-chats'

const photo = (name: string) => ({
  name: `${name}.jpg`,
  mimeType: 'image/jpeg',
  buffer: readFileSync(`public/phone-wallpapers/apple-${name}.jpg`),
})

const library = (page: Page) => page.locator('#ios-image-library')
const press = (page: Page, name: string) => library(page).getByRole('button', { name, exact: true }).click()
const hear = (page: Page, text: string) => library(page).getByRole('status').getByText(text).waitFor()

const openLibrary = async (page: Page) => {
  await page.locator('#btn-attach').click()
  await page.locator('#plus-library').click()
}

const fillLibrary = async (page: Page) => {
  const model = await startModelService()
  onTestFinished(model.close)
  await storeChats(page, [
    { role: { name: '沈砚' }, messages: Array.from({ length: 30 }, (_, at) => ({ content: `第${at}句` })) },
    { role: { name: '小满' }, messages: [] },
  ])
  const provider = { type: 'openai-compatible', baseUrl: model.baseUrl, apiKey: 'x', model: 'practice' }
  await page.evaluate((provider) => window.MorvikAgent.saveSettings({ provider }), provider)
  await openFromHome(page)
  await openLibrary(page)
  const field = page.locator('#ios-library-upload')
  await field.setInputFiles([photo('blue'), { name: 'a.txt', mimeType: 'text/plain', buffer: Buffer.from('a') }])
  await hear(page, '请选择小于20MB的图片')
  await field.setInputFiles([photo('blue'), photo('purple')])
  await hear(page, '已存入 2 张图片')
  await page.waitForFunction(() =>
    [...document.querySelectorAll<HTMLImageElement>('.lib-grid img')].every(({ naturalWidth }) => naturalWidth),
  )
}

const tell = async (page: Page, words: string) => {
  await page.locator('#composer:not(.answering)').waitFor({ state: 'attached' })
  await page.locator('#input').fill(words)
  await page.locator('#send').click()
}

journey(
  'a picture of the library goes behind the chat, into it, and into the journal',
  'android',
  async ({ start }) => {
    const page = await start()
    await fillLibrary(page)
    await press(page, 'G1')
    const note = '"><img src=x onerror=alert(1)>'
    await page.locator('#lib-note').fill(note)
    for (const way of ['返回', '关闭', '发到聊天']) {
      await press(page, way)
      await page.getByRole('alertdialog', { name: '不保存就离开？' }).getByText('继续编辑').click()
    }
    await press(page, '保存备注')
    await hear(page, '备注已保存')
    await press(page, '设为背景')
    await press(page, '聊天背景')
    await hear(page, '背景已设置')
    await page.locator('body.chat-on-picture').waitFor()
    await page.keyboard.press('Escape')
    await press(page, note)
    await page.locator('#lib-note').fill('另一句')
    await press(page, '发到聊天')
    await page.getByRole('alertdialog', { name: '不保存就离开？' }).getByText('离开', { exact: true }).click()
    await library(page).waitFor({ state: 'hidden' })
    await page.locator('#messages .me img.pic').waitFor()
    await page.locator('#composer:not(.answering)').waitFor({ state: 'attached' })
    const toEnd = () => page.locator('#chat').evaluate((chat) => chat.scrollHeight - chat.scrollTop - chat.clientHeight)
    await expect.poll(toEnd).toBeLessThan(3)

    await tell(page, '给手账贴一张贴纸')
    await page.locator('#messages').getByText('贴在手账的封面上了').waitFor()
    await openLibrary(page)
    await press(page, 'G2')
    await press(page, '贴到手帐')
    await press(page, '贴上并调整位置')
    await page.locator('#ios-journal.show').waitFor()
    await page.getByRole('button', { name: /贴一张/ }).click()
    await page.getByRole('button', { name: '从他的图库选' }).click()
    await press(page, 'G2')
    await press(page, '贴到当前手帐')
    await library(page).waitFor({ state: 'hidden' })
    const art = await page.evaluate(() => window.MorvikAgent.readJournalArt('role0'))
    expect([art?.assets.length, art?.pages['cover:shared']?.length]).toEqual([2, 3])

    // The journal of a role that is not active stays shut.
    await page.evaluate(() => window.VemoImageLibrary!.open({ characterId: 'role1' }))
    await page.locator('#ios-library-upload').setInputFiles(photo('blue'))
    await press(page, 'G1')
    await press(page, '贴到手帐')
    await press(page, '贴上并调整位置')
    await hear(page, '切换到这个角色后')
  },
)

journey('a role takes a new face, and the user looks at it and takes it back', 'ios', async ({ start }) => {
  const page = await start()
  await fillLibrary(page)
  await press(page, 'G1')
  await press(page, '设为背景')
  await press(page, '耳边背景')
  await hear(page, '背景已设置')
  expect(await page.evaluate(() => window.VemoThemeBg!.hasImage('ear'))).toBe(true)
  await press(page, '关闭')

  await tell(page, '换个头像吧')
  // Whoever hears the page hears the reply, not what came of it.
  await page.locator('#chat-told', { hasText: '沈砚：' }).waitFor()
  await page.getByRole('button', { name: '沈砚 换了头像' }).click()
  await page.locator('#ios-look-preview img').click()
  await page.locator('#agent-avatar-top img[src^="data:image/jpeg"]').waitFor({ state: 'attached' })
  expect(await page.locator('#messages').innerText()).not.toContain('[[')

  await page.locator('#btn-menu').click()
  await page.getByRole('button', { name: '恢复原头像' }).click()
  await page.locator('#ios-self-look-avatar').waitFor({ state: 'detached' })
  expect(await page.evaluate(() => window.MorvikAgent.getSettings().character.avatar)).toBe('')
})
