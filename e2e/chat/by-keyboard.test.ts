import { expect, onTestFinished } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import { connect, goHome, heldBack, to } from '../chatting'
import { journey, waitForHome } from '../journey'
import { storeChats } from '../stored-chats'

journey('at a desk a chat needs no eyes and no mouse', 'web', async ({ context, start }) => {
  const model = await startModelService()
  onTestFinished(() => model.close())
  const address = (await start()).url()
  const desk = await context.browser()!.newContext({ storageState: await context.storageState() })
  onTestFinished(() => desk.close())
  const page = await desk.newPage()
  await page.goto(address)
  await waitForHome(page)
  await storeChats(page, [{ role: { name: '阿衡' }, messages: [{ content: '在吗' }, { content: '在。' }] }])
  await connect(page, model)
  const focused = () => page.evaluate(() => document.activeElement?.id)

  await page.locator('.home-chat-item').press('Enter')
  await expect.poll(focused).toBe('input')
  await page.getByRole('group', { name: '阿衡' }).getByText('在。').waitFor()
  model.script(to('下雨了', { text: '带伞了吗' }))
  await page.keyboard.type('下雨了')

  // Held a moment too long, the key that opens the chat sends nothing.
  await goHome(page)
  await page.locator('.home-chat-item').focus()
  await page.keyboard.down('Enter')
  await expect.poll(focused).toBe('input')
  await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  expect(await page.locator('#input').inputValue()).toBe('下雨了')
  await page.keyboard.press('Enter')
  await page.getByRole('status').getByText('阿衡：带伞了吗').waitFor()

  const { answer, letGo } = heldBack({ text: '从前' })
  onTestFinished(letGo)
  model.script(to('讲个故事', answer))
  await page.keyboard.type('讲个故事')
  await page.keyboard.press('Enter')
  await page.locator('#stop:enabled').press('Enter')
  await page.locator('#composer:not(.answering)').waitFor()
  expect(await focused()).toBe('input')
  await page.getByRole('button', { name: '重试' }).press('Enter')
  await expect.poll(focused).toBe('input')

  await page.evaluate(() => {
    document.body.dataset.theme = document.body.dataset.chatTheme = 'wxios'
  })
  await goHome(page)
  // After the click the mouse rests on the tab bar.
  await page.getByRole('button', { name: '触点' }).click()
  await page.mouse.wheel(0, 200)
  await expect.poll(() => page.locator('#home-touch').evaluate((touch) => touch.scrollTop)).toBeGreaterThan(0)
})
