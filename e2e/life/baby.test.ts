import { expect } from 'vitest'
import { startModelService } from '#dev/services/model/service'
import { connect, say } from '../chatting'
import { journey, waitForHome } from '../journey'
import { button, reads } from '../steps'

journey('a baby comes, is cared for, and its moments are kept', 'android', async ({ start }) => {
  const page = await start()
  const baby = page.getByRole('button', { name: '抱抱糯糯' })
  const room = page.locator('#android-nursery')
  await page.evaluate(async () => {
    await window.MorvikAgent.saveSettings({ userProfile: { background: '我今年 16 岁' } })
    await window.MorvikAgent.createProfile({ character: { name: '沈砚' } })
  })
  await page.getByRole('navigation').getByText('触点').tap()
  await page.locator('#home-baby').tap()
  await reads(page, '#android-nursery', '没有「一起孕育」：「我今年 16 岁」（你的资料）')
  await room.locator('[name=name]').fill('糯糯')
  await button(page, '迎来宝宝').tap()
  await reads(page, '#android-nursery', '请先选择共同养育的角色')
  await room.locator('.is-faces button', { hasText: '沈砚' }).tap()
  await button(page, '迎来宝宝').tap()

  await baby.tap()
  await reads(page, '.is-feedback', '这个抱抱，已经好好收到了。')
  await button(page, '玩具篮').tap()
  await room.locator('[data-toy=blocks]').tap()
  await reads(page, '.is-feedback', '一起玩了一会儿')
  await button(page, '照顾记录').tap()
  await button(page, '留进成长册').first().tap()
  await room.locator('[name=note]').fill('<b>刚搭好就推倒</b>')
  await button(page, '收进成长册').tap()
  await reads(page, '.is-sheet', '<b>刚搭好就推倒</b>')

  // One step back each: the sheet, then the room.
  const back = () => page.evaluate(() => window.simulatedPhone!.pressBack())
  await back()
  await room.locator('.is-sheet').waitFor({ state: 'detached' })
  await back()
  await room.waitFor({ state: 'hidden' })
  await reads(page, '#home-baby-status', '糯糯')
  await reads(page, '#home-atmos-tags', '🍼 糯糯')

  await page.reload()
  await waitForHome(page)
  await page.getByRole('navigation').getByText('触点').tap()
  await page.locator('#home-baby').tap()
  await button(page, '慢慢长大').last().tap()
  await page.getByRole('button', { name: '准备好迎接' }).tap()
  await button(page, '确认，让宝宝长大一点').tap()
  await reads(page, '.is-sheet', '一起迎来了会坐会爬的小宝贝')
  expect(await room.getAttribute('data-stage')).toBe('infant')
})

journey('in a browser the baby has a page, and its other parent looks after it too', 'web', async ({ start }) => {
  const service = await startModelService()
  const page = await start()
  await connect(page, service)
  await page.evaluate(() => window.MorvikAgent.saveSettings({ userProfile: { background: '我今年15岁' } }))
  await page.getByRole('navigation').getByText('触点').tap()
  await page.locator('#home-baby').tap()
  expect(await page.locator('.baby-origins').textContent()).toMatch(/^(?!.*孕育).*领养/s)
  await page.locator('.baby-parents .row').first().tap()
  await button(page, '迎来宝宝').tap()
  await page.locator('#baby-page [data-care=hug]').tap()
  await reads(page, '#baby-page', '你抱抱了')
  await page.locator('#baby-page [data-close]').tap()

  await page.evaluate(() => window.MorvikAgent.saveSettings({ tools: { care_for_baby: 'allow' } as never }))
  await page.getByRole('navigation').getByText('耳边').tap()
  await page.locator('#home-new-chat').tap()
  await say(page, '宝宝饿了')
  await reads(page, '#messages', '嘴角还挂着一滴奶')
  expect(await page.evaluate(async () => (await window.MorvikAgent.getBabyOverview()).events[0])).toMatchObject({
    actorType: 'character',
    payload: { action: 'feed' },
  })
  await service.close()
})
