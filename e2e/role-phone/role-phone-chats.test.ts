import type { Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import { heldBack, to } from '../chatting'
import { journey } from '../journey'
import { button } from '../steps'
import { storeRecords } from '../stored-chats'

const HOSTILE = '<img src=x onerror=f()>'
const NOON = Date.parse('2025-03-08T12:00:00+08:00')

/** As many as a role may write, the newest first. */
const phoneMemos = Array.from({ length: 500 }, (_, at) => ({
  id: `memo${at}`,
  title: `第${at + 1}条`,
  content: `~~算了~~\n${HOSTILE}`,
  createdAt: NOON - at * 4 * 3_600_000,
}))

const messages = Array.from({ length: 60 }, (_, at) => ({
  id: `line${at}`,
  conversationId: 'friend-ning',
  characterId: 'ai-friend-chat',
  role: 'assistant',
  senderId: at % 2 ? 'shen' : 'ning',
  senderName: at % 2 ? '沈砚' : HOSTILE,
  content: `第${at}句`,
  createdAt: NOON + at * 60_000,
}))

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click()
const agree = (page: Page) => page.locator('.dialog.show').getByRole('button', { name: '删除' }).click()

/** 沈砚's phone, unlocked. */
const openPhone = async (page: Page, friends = ['ning']) => {
  const model = await startModelService()
  onTestFinished(() => model.close())
  const provider = { type: 'deepseek', baseUrl: model.baseUrl, apiKey: 'any', model: 'practice' }
  const profiles = [
    { id: 'shen', character: { name: '沈砚', phonePasscode: '2580', phoneMemos }, provider },
    { id: 'ning', character: { name: HOSTILE }, provider },
    { id: 'man', character: { name: '小满' }, provider },
  ]
  const aiFriendships = friends.map((id) => ({ id: `friend-${id}`, memberIds: ['shen', id] }))
  await storeRecords(page, {
    'morvik-agent-settings-v1': JSON.stringify({ onboardingSeen: true, aiPhoneEnabled: true, profiles }),
    'morvik-agent-db-v1': JSON.stringify({ messages, aiFriendships }),
  })
  await page.locator('[data-home-page="home-touch"]').click()
  await page.locator('#home-roster-entry').click()
  await page.getByRole('button', { name: 'TA 的手机', exact: true }).first().click()
  await page.locator('.ph-keys').waitFor()
  await page.keyboard.type('2580')
  return model
}

const writeAsRole = async (page: Page, text: string) => {
  await press(page, '更多操作')
  await press(page, '代 TA 发一条')
  await page.getByPlaceholder('以TA的身份说…').fill(text)
  await press(page, '发送')
}

journey('heart traces are read, and one is deleted', 'android', async ({ start }) => {
  const page = await start()
  await openPhone(page)
  await press(page, '心痕')
  await page.getByText('已经写满 500 条').waitFor()
  const main = page.locator('.trace-main')
  const card = page.locator('.trace-card', { hasText: '第30条' })
  await expect.poll(() => main.evaluate((list) => list.scrollBy(0, 900)).then(() => card.count())).toBe(1)

  await card.scrollIntoViewIfNeeded()
  await card.click()
  expect(await page.locator('.trace-paper').innerText()).toContain('NOTE / 30')
  expect(await page.locator('.trace-text').innerText()).toBe(`算了\n${HOSTILE}`)
  expect(await page.locator('.trace-text del').innerText()).toBe('算了')
  await page.keyboard.press('Escape')
  const { y } = (await card.boundingBox())!
  expect(y > -100 && y < 844).toBe(true)

  await card.click()
  await press(page, '更多操作')
  await press(page, '删除这条心痕')
  await agree(page)
  await page.locator('.trace-heading', { hasText: '499 条留痕' }).waitFor()
  expect(await page.getByText('已经写满').count()).toBe(0)
  expect(await card.count()).toBe(0)

  await page.evaluate(() => window.MorvikAgent.switchProfile('ning'))
  await page.locator('#ios-phone-memos').waitFor({ state: 'hidden' })
})

journey('the user reads a role’s chat, writes in its name and clears up', 'web', async ({ start }) => {
  const page = await start()
  await openPhone(page)
  await press(page, '微信')
  await page.locator('.ph-friend-open', { hasText: HOSTILE }).click()
  const lines = page.locator('.ph-line')
  const scrollTo = (top: number) => page.locator('.ph-chat-lines').evaluate((list, top) => list.scrollTo(0, top), top)
  await scrollTo(500)
  // What is being read stays in its place when the two write on.
  const place = () => lines.filter({ hasText: '第48句' }).boundingBox()
  const before = await place()
  await page.evaluate(() => window.MorvikAgent.sendAsAiFriend('ning', 'friend-ning', '睡了吗').then(() => {}))
  expect([await lines.count(), await place()]).toEqual([26, before])
  await expect.poll(() => scrollTo(0).then(() => lines.count())).toBe(62)
  expect((await page.locator('.ph-chat-time').allInnerTexts())[0]).toBe('2025/3/8 12:00')

  await press(page, '更多操作')
  await press(page, '代 TA 发一条')
  const field = page.getByPlaceholder('以TA的身份说…')
  await field.fill('ni')
  await field.dispatchEvent('keydown', { key: 'Enter', isComposing: true })
  await field.fill('你好呀')
  await field.press('Enter')
  await field.waitFor({ state: 'detached' })
  const [written, answer] = (await lines.allInnerTexts()).slice(-2)
  expect(written).toMatch(/你好呀\s+这条是你帮TA发的，对方不知道/)
  expect(answer).toContain('这可不像你会说的话')

  await press(page, '更多操作')
  await press(page, '清理聊天记录')
  for (const at of [-1, -2]) await lines.nth(at).click()
  await page.getByText('已选 2 条').waitFor()
  await press(page, '删除')
  await agree(page)
  await page.locator('.ph-chat[data-mode="reading"]').waitFor()
  expect(await lines.last().innerText()).toContain('睡了吗')

  await page.keyboard.press('Escape')
  await press(page, `删除好友 ${HOSTILE}`)
  await agree(page)
  await page.getByText('还没有加到任何好友').waitFor()
  await page.locator('.ph-friend-open').click()
  await press(page, '更多操作')
  expect(await page.locator('.sheet.show .row').allInnerTexts()).toEqual(['退出小手机'])
  await press(page, '退出小手机')
  await page.locator('#phone-page').waitFor({ state: 'hidden' })
})

journey('a friend who does not answer holds up no other chat', 'web', async ({ start }) => {
  const page = await start()
  const model = await openPhone(page, ['ning', 'man'])
  const { answer, letGo } = heldBack({ text: '刚看到' })
  model.script(to('在忙吗', answer))
  await press(page, '微信')
  await page.locator('.ph-friend-open', { hasText: HOSTILE }).click()
  await writeAsRole(page, '在忙吗')
  await button(page, '发送中…').waitFor()

  for (let step = 0; step < 2; step += 1) await page.keyboard.press('Escape')
  await page.locator('.ph-friend-open', { hasText: '小满' }).click()
  await writeAsRole(page, '那你呢')
  await page.locator('.ph-chat[data-mode="reading"] .ph-own', { hasText: '那你呢' }).waitFor()
  letGo()
  await page.keyboard.press('Escape')
  await page.locator('.ph-friend', { hasText: '刚看到' }).waitFor()
})
