import { expect } from 'vitest'
import { BACKEND_ADDRESS, startPushBackend } from '#dev/services/ios/backend'
import { startModelService } from '#dev/services/model/service'
import { connect } from '../chatting'
import { journey } from '../journey'
import { leave, meet, notifications, standsInChatWith, startByTap, tap } from '../notified'

journey('paired with the private backend, a role writes and its push leads to the message', 'ios', async (trip) => {
  const backend = await trip.reach(await startPushBackend({ testDelayMs: 0 }))
  const model = await startModelService()
  model.script(({ message }) => (message.includes('对方有一阵没来了') ? { text: '书修好了，想给你看看。' } : undefined))
  const page = await trip.start()
  await connect(page, model)
  const roleId = await meet(page)

  await page.getByRole('button', { name: '我的' }).click()
  await page.getByRole('button', { name: '详细设置' }).click()
  await page.getByText('后台消息推送').click()
  const enable = async (address: string, code: string, status: string) => {
    await page.locator('#ios-push-endpoint').fill(address)
    await page.locator('#ios-push-code').fill(code)
    await page.locator('#ios-push-enable').click()
    await page.locator('#ios-push-status').getByText(status).waitFor()
  }
  await enable('http://backend.test', 'practice-1', '请填写 HTTPS 服务地址')
  await enable(BACKEND_ADDRESS, 'wrong', '连接未完成：激活码无效或已经用过')
  await enable(BACKEND_ADDRESS, 'practice-1', '已激活')
  // Neither a spent nor a forgotten code costs the backend that works.
  await enable(BACKEND_ADDRESS, 'practice-1', '激活码无效或已经用过')
  await enable('https://other.test', '', '请填写一次性激活码')
  expect(await page.evaluate(() => window.MorvikAgent.offlinePushConfigured())).toBe(true)

  const push = (text?: string) =>
    page.evaluate((message) => window.simulatedPhone!.do('letServerPush', message), { roleId, text })
  await leave(page)
  await push()
  await tap(page)
  await standsInChatWith(page, '书修好了，想给你看看。')

  // Coming back without the notification. The backend hears of the leaving after all that was still being fetched.
  const before = backend.requests.length
  const heardOfLeaving = () => backend.requests.slice(before).some(({ body }) => body.foreground === false)
  await leave(page)
  await expect.poll(heardOfLeaving).toBe(true)
  await push('下雨了，带伞了吗？')
  await page.evaluate(() => window.simulatedPhone!.do('setBackground', { background: false }))
  await page.getByText('TA 刚才找过你 1 次').waitFor()
  await standsInChatWith(page, '下雨了，带伞了吗？')

  await page.evaluate(() => window.MorvikAgent.createProfile({ character: { name: '小满' } }))
  await push('到家了说一声。')
  await startByTap(page, 'ios')
  await standsInChatWith(page, '到家了说一声。')

  await leave(page)
  await page.evaluate(
    (characterId) => window.MorvikAgent.offlinePushRequest('/test', { kind: 'message', characterId }),
    roleId,
  )
  await expect.poll(() => notifications(page)).toContain('就说明我找得到你了')
  await tap(page)
  await standsInChatWith(page, '就说明我找得到你了')
  await model.close()
})
