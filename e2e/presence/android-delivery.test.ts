import { expect } from 'vitest'
import { COMPANION_ADDRESS, startCompanionServer } from '#dev/services/companion/server'
import { startModelService } from '#dev/services/model/service'
import { connect } from '../chatting'
import { journey } from '../journey'
import { leave, meet, standsInChatWith, startByTap, tap } from '../notified'

journey('a role writes while the app is away, and its notification leads to the message', 'android', async (trip) => {
  const model = await startModelService()
  model.script(({ message }) => (message.includes('对方有一阵没来了') ? { text: '书修好了，想给你看看。' } : undefined))
  const page = await trip.start()
  await connect(page, model)
  await meet(page)
  await connect(page, model)
  await leave(page)
  await page.evaluate(() => window.simulatedPhone!.do('letRoleWrite', {}))
  await tap(page)
  await standsInChatWith(page, '书修好了，想给你看看。')

  // Whoever goes on to another role has not read what came into the chat that was open.
  await leave(page)
  for (const text of ['到家了吗？', '看见你的伞了。'])
    await page.evaluate((said) => window.simulatedPhone!.do('letRoleWrite', said), { text })
  await tap(page)
  await page.locator('#messages').getByText('看见你的伞了。').waitFor()
  const unread = await page.evaluate(() =>
    window.MorvikAgent.getUnreadByRole(JSON.parse(localStorage.getItem('vemo_unread_reads')!)),
  )
  expect(Object.values(unread)).toEqual([1, 0])
  await model.close()
})

journey('with one token from the server, its push leads to the message', 'android', async ({ start, reach }) => {
  const server = await reach(await startCompanionServer())
  const page = await start()
  const roleId = await meet(page)
  await page.locator('#home-agent-config').dispatchEvent('click')
  await page.locator('#cfg-server-push summary').click()
  await page.locator('#cfg-server-push-url').fill(COMPANION_ADDRESS)
  await page.getByText('一键获取令牌').click()
  await page.getByText('已获取令牌（只存在本机）').waitFor()
  await page.locator('#cfg-server-push-daily').fill('25')
  await page.locator('#agent-config-save').click()
  await page.getByText('服务端推送已启用').waitFor()
  await expect
    .poll(() => server.requests.find(({ route }) => route === 'PUT /v1/wake-settings')?.body.settings.dailyLimit)
    .toBe(20)

  const push = (text: string) =>
    page.evaluate((message) => window.simulatedPhone!.do('letServerPush', message), { roleId, text })
  await leave(page)
  await push('下雨了，带伞了吗？')
  await tap(page)
  await standsInChatWith(page, '下雨了，带伞了吗？')

  await push('到家了说一声。')
  await startByTap(page, 'android')
  await standsInChatWith(page, '到家了说一声。')
  await standsInChatWith(page, '下雨了，带伞了吗？')
})
