import type { Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import { connect } from '../chatting'
import { journey } from '../journey'
import { endPage } from '../steps'
import { storeChats } from '../stored-chats'

const openChat = (page: Page) => page.locator('[data-conv-id="chat0"]').first().tap()
const picture = (page: Page) => page.locator('#att-prev.show img')

journey('what was not sent when the system ended the page is there again, once', 'android', async ({ start }) => {
  const model = await startModelService()
  onTestFinished(model.close)
  const page = await start()
  await storeChats(page, [
    { role: { name: '沈砚' }, messages: [{ content: '早' }] },
    { role: { name: '阿宁' }, messages: [] },
  ])
  await connect(page, model)
  await openChat(page)
  await page.locator('#input').fill('我昨天梦见')
  await page.locator('#file-input').setInputFiles('public/rooms/room-wood.jpg')
  await picture(page).waitFor()
  await endPage(page)

  const next = await start()
  await openChat(next)
  await picture(next).waitFor()
  const input = next.locator('#input')
  expect(await input.inputValue()).toBe('我昨天梦见')
  await next.evaluate(() => window.MorvikAgent.switchProfile('role1'))
  await expect.poll(() => input.inputValue()).toBe('')
  await next.evaluate(() => window.MorvikAgent.switchProfile('role0'))
  await expect.poll(() => input.inputValue()).toBe('我昨天梦见')

  // The phone is slow to write, and the page does not live to see it.
  await input.fill('我昨天梦见你了')
  await picture(next).waitFor()
  await next.evaluate(() => window.simulatedPhone!.do('fail', { plugin: 'Filesystem', how: 'hang' }))
  await next.locator('#send').tap()
  expect(await input.inputValue()).toBe('')
  await endPage(next)

  const last = await start()
  await openChat(last)
  await picture(last).waitFor()
  expect(await last.locator('#input').inputValue()).toBe('我昨天梦见你了')
  const draft = () => last.evaluate(() => localStorage.getItem('vemo_drafts:role0')!)
  const typed = await draft()
  // It is stored, although nobody answers.
  model.script({ error: { status: 401, message: '钥匙不对' } })
  await last.locator('#send').tap()
  await last.locator('#composer:not(.answering)').waitFor()
  await last.locator('#messages img.pic').waitFor()
  expect(await draft()).toBeNull()
  // The phone has not written that down yet, nor the last word.
  await last.evaluate((text) => localStorage.setItem('vemo_drafts:role0', text), typed.replace('你了', ''))
  await endPage(last)

  const done = await start()
  await openChat(done)
  await done.locator('#messages').getByText('我昨天梦见你了', { exact: true }).waitFor()
  expect([await done.locator('#input').inputValue(), await picture(done).count()]).toEqual(['', 0])
})
