import type { Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import { openFromHome } from '../chatting'
import { journey } from '../journey'
import { storeChats } from '../stored-chats'

const openChat = async (page: Page, savedStickers: string[] = []) => {
  const model = await startModelService()
  onTestFinished(model.close)
  await storeChats(page, [
    { role: { name: '沈砚', savedStickers }, messages: [{ content: '在吗' }, { content: '在。' }] },
    { role: { name: '小满' }, messages: [{ content: '早' }] },
  ])
  await page.evaluate(async (baseUrl) => {
    const provider = { type: 'openai-compatible', baseUrl, apiKey: 'x', model: 'practice' }
    await window.MorvikAgent.saveSettings({ provider })
  }, model.baseUrl)
  await openFromHome(page)
  return () => JSON.stringify(model.requests.map(({ body }) => body))
}

const choosePlus = async (page: Page, id: string) => {
  // The second click neither closes the panel nor chooses from it.
  await page.locator('#btn-attach').dblclick({ delay: 60 })
  await page.locator(`#plus-${id}`).click()
}

const send = async (page: Page) => {
  await page.locator('#send').click()
  await page.locator('#composer:not(.answering)').waitFor()
}

const widePicture = {
  name: 'sea.svg',
  mimeType: 'image/svg+xml',
  buffer: Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="3000" height="1000"><circle r="900"/></svg>'),
}

const longScreenshot = {
  name: 'chat.svg',
  mimeType: 'image/svg+xml',
  buffer: Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="1080" height="9000"><circle r="900"/></svg>'),
}

const sizeOf = (page: Page, selector: string) =>
  page.locator(selector).evaluate(async (image: HTMLImageElement) => {
    await image.decode()
    return [image.naturalWidth, image.naturalHeight]
  })

journey('a picture is made small, sent, and looked at closely', 'android', async ({ start, context }) => {
  const page = await start()
  const sent = await openChat(page)
  const picker = page.waitForEvent('filechooser')
  await choosePlus(page, 'image')
  await (await picker).setFiles(widePicture)
  expect(await sizeOf(page, '#att-prev.show img')).toEqual([1280, 427])
  await send(page)
  expect(sent()).toContain('data:image/jpeg;base64,')
  expect(await page.locator('#att-prev').isVisible()).toBe(false)

  await page.locator('img.pic').click()
  const large = page.locator('#img-viewer > img')
  await large.click({ trial: true })
  const screen = await context.newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', fingers: Record<number, number>) =>
    screen.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: Object.entries(fingers).map(([id, x]) => ({ id: Number(id), x, y: 400 })),
    })
  const transform = () => large.evaluate(({ style }) => style.transform)
  await touch('touchStart', { 0: 150, 1: 250 })
  await touch('touchMove', { 0: 50, 1: 350 })
  await expect.poll(transform).toBe('translate(0px, 0px) scale(3)')
  await touch('touchEnd', { 0: 50 })
  await touch('touchMove', { 1: 320 })
  await expect.poll(transform, { message: 'the other finger drags on' }).toBe('translate(-30px, 0px) scale(3)')
  await touch('touchEnd', {})
  await page.evaluate(() => window.simulatedPhone!.pressBack())
  await page.locator('#img-viewer > img:not([src])').waitFor({ state: 'attached' })
  expect(await page.locator('#composer').isVisible()).toBe(true)
})

journey('the sticker that was tapped goes, whatever the role has done to the list', 'web', async ({ start }) => {
  const stickers = Array.from({ length: 30 }, (_, at) => `data:image/jpeg;base64,${at}`)
  const page = await start()
  await openChat(page, stickers)
  const saved = () => page.evaluate(() => window.MorvikAgent.getSettings().character.savedStickers)
  await choosePlus(page, 'emoji')
  await page.locator('#emoji-file').setInputFiles(widePicture)
  await page.getByText('表情包收藏好了').waitFor()
  const full = await saved()
  expect(full.slice(0, -1)).toEqual(stickers.slice(1))

  const savedStickers = [...full].reverse()
  await page.evaluate((character) => window.MorvikAgent.saveSettings({ character }), { savedStickers })
  await page.getByLabel('移除表情').first().click()
  await expect.poll(() => page.locator('.saved-sticker').count()).toBe(29)
  expect(await saved()).toEqual(savedStickers.slice(0, -1))
  await page.getByAltText('收藏表情').first().click()
  expect(await sizeOf(page, '#att-prev.show img')).toEqual([480, 160])
  await page.locator('#file-input').setInputFiles(longScreenshot)
  await expect.poll(() => sizeOf(page, '#att-prev.show img')).toEqual([720, 6000])

  await page.locator('#input').fill('帮我看看')
  await page.locator('#file-input').setInputFiles({ name: '雨.txt', mimeType: 'text/plain', buffer: Buffer.from('雨') })
  await expect.poll(() => page.locator('#input').inputValue()).toBe('帮我看看\n\n[文件] 雨.txt\n')
})

journey('money goes to the role that the sheet names, and no more than there is', 'ios', async ({ start }) => {
  const page = await start()
  await openChat(page)
  await page.evaluate(() => window.MorvikAgent.setUserWalletBalance(52))
  const transfer = async (amount: string) => {
    await page.locator('#transfer-compose-amount').fill(amount)
    await page.locator('#transfer-compose-send').click()
  }
  await choosePlus(page, 'transfer')
  await page.getByText('我的余额 ¥52.00').waitFor()
  for (const [amount, refusal] of Object.entries({
    '0.004': '请输入有效的转账金额',
    '100000000': '单笔转账金额过大',
    '52.01': '我的余额不足',
  })) {
    await transfer(amount)
    await page.getByText(refusal).waitFor()
  }
  await page.locator('#transfer-compose-note').fill('买伞')
  await transfer('52')
  await page.locator('#messages').getByText('买伞').first().waitFor()
  await page.locator('#composer:not(.answering)').waitFor()

  await choosePlus(page, 'transfer')
  await page.getByText('我的余额 ¥0.00').waitFor()
  await page.evaluate(() => window.MorvikAgent.switchProfile('role1'))
  await page.locator('#ov-chat-transfer').waitFor({ state: 'hidden' })
})

journey('a document reaches the role whole, amid what is typed', 'android', async ({ start }) => {
  const page = await start()
  const sent = await openChat(page)
  const input = page.locator('#input')
  await input.fill('帮我看看')
  const longest = Buffer.from(`${'d3ea'.repeat(79_998)}9534b235`, 'hex') // in GB18030
  await page.locator('#file-input').setInputFiles({ name: '雨.TXT', mimeType: 'text/plain', buffer: longest })
  await page.getByText('已读取「雨.TXT」正文').waitFor()
  await input.tap()
  await page.keyboard.insertText('有几个字')
  const message = `帮我看看\n\n[文件：雨.TXT]\n以下是文件正文：\n${'雨'.repeat(79_998)}𠮷\n[文件正文结束]\n有几个字`
  await send(page)
  expect(sent().includes(JSON.stringify(message).slice(1, -1))).toBe(true)
  expect(await page.locator('#messages .me').last().locator('.bubble').allTextContents()).toEqual([
    '帮我看看',
    '[文件：雨.TXT]',
    '（正文 80000 字）',
    '有几个字',
  ])

  // The reader of this kind of file is still on its way while the user writes on.
  await page.route('**/assets/*', async (route) => {
    await input.fill('算了')
    await route.continue()
  })
  await page.locator('#file-input').setInputFiles('e2e/files/plan.docx')
  await page.getByText('输入或对话已改变').waitFor()
  expect(await input.inputValue()).toBe('算了')
})
