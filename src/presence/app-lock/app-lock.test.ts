import { afterEach, expect, test, vi } from 'vitest'
import { type RolesOptions, startWithRoles } from '#dev/phone/apps/test-roles'
import { appLockCellText } from './app-lock-rules'

afterEach(() => void vi.restoreAllMocks())

const start = async (options: RolesOptions = {}) => {
  const settings = { appLock: { aiLockEnabled: true }, ...options.settings }
  const app = await startWithRoles({ platform: 'android', ...options, settings })
  const { rt, phone } = app
  phone.native.setPermission('accessibility', 'granted')
  return {
    ...app,
    controller: rt.controllers.appLock()!,
    cell: () => appLockCellText(rt.appLock.getAppLockStatus()),
    use: (name: string, input = {}, roleId = 'lin') =>
      rt.joins.tools.find((tool) => tool.name === name)!.run(input, { roleId, conversationId: '' }),
    sent: (method: string) => phone.native.calls.filter((call) => call.method === method).map(({ options }) => options),
  }
}

test('without the plugin nothing is asked, offered or pending', async () => {
  const { rt, phone, controller, cell } = await start({ platform: 'web' })
  await phone.advance(60_000)
  expect(cell()).toBe('不可用')
  expect(await controller.getConversationLock()).toEqual({ active: false })
  expect(await controller.consumeJealousyEvent()).toEqual({ pending: false })
  expect(await controller.setJealousyConfig({ enabled: true, minutes: 5 })).toEqual({ ok: false })
  expect(phone.native.calls.filter(({ plugin }) => plugin === 'VemoAppLock')).toEqual([])
  expect(rt.toolList.listLocalTools({ roleId: 'lin', conversationId: '' }).map(({ name }) => name)).not.toContain(
    'lock_apps',
  )
})

test('the status follows the phone: every 20 seconds, on a return, and after a change', async () => {
  const { phone, controller, cell, sent } = await start()
  const { appLock } = phone.native.surroundings
  expect(sent('setForegroundCharacter')).toEqual([{ profileId: 'lin' }])
  expect(cell()).toBe('未授权')
  await phone.advance(20_000)
  expect(cell()).toBe('已授权')
  await controller.setLockedApps(['抖音', '微博'])
  expect(cell()).toBe('已锁定 2 个')
  appLock.trouble('blocked')
  phone.hide()
  phone.show()
  await phone.settle()
  expect(cell()).toBe('后台弹窗受限')
  expect(await controller.setLockedApps([])).toEqual({ ok: true, locked: [] })
  expect(cell()).toBe('已授权')
  appLock.trouble('dies')
  await phone.advance(20_000)
  expect(cell()).toBe('服务无响应')
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  phone.native.fail({ method: 'getStatus', how: 'reject' })
  await phone.advance(20_000)
  expect(cell()).toBe('未授权')
})

test("the user's plain words reach the plugin, and a refused unlock does not", async () => {
  const { chat, sent, storedLines, model } = await start()
  model.answers.push({ text: '锁好了' })
  await chat('lin', '帮我把抖音锁起来')
  expect(await storedLines('lin')).toContain('锁好了')
  await chat('lin', '不许解锁')
  await chat('lin', '把我锁在对话里1.5小时')
  expect(sent('lockApps')).toEqual([{ appNames: ['抖音'] }])
  expect(sent('unlockApps')).toEqual([])
  expect(sent('lockConversation')).toMatchObject([{ minutes: 90, ownerProfileId: 'lin' }])
})

test('who says nothing but an order to unlock gets out of the chat, too', async () => {
  const { chat, controller, sent } = await start()
  await chat('lin', '解锁吧')
  expect(sent('unlockConversation')).toEqual([])
  await chat('lin', '把我手机锁了')
  expect(await controller.getConversationLock()).toMatchObject({ active: true })
  await chat('lin', '解锁吧')
  expect(await controller.getConversationLock()).toMatchObject({ active: false })
})

test('the tools lock apps only, for two hours at most, and never for a role that sleeps', async () => {
  const { rt, phone, use, sent } = await start({ su: { dormant: true } })
  await expect(use('lock_apps', { appNames: ['锁屏', '桌面'] })).rejects.toThrow('“锁屏、桌面”是系统动作')
  for (const wayOut of [
    'Vemo',
    'app.vemo',
    'Settings',
    '电话',
    '電話',
    '拨号盘',
    '通讯录',
    'com.google.android.dialer',
  ]) {
    await expect(use('lock_apps', { appNames: [wayOut] }), wayOut).rejects.toThrow('不是可锁定的 App')
  }
  expect(await use('lock_apps', { appNames: ['《抖音》', '关机'] })).toEqual({
    ok: true,
    locked: ['抖音'],
    skipped: ['关机（系统动作，不是 App）'],
    note: expect.stringContaining('不会自己到期'),
  })
  expect(await use('lock_apps', { appNames: '微博' })).toMatchObject({ locked: ['抖音', '微博'] })
  await expect(use('lock_apps', { appNames: [' '] })).rejects.toThrow()
  expect(sent('unlockApps')).toEqual([])
  for (const minutes of [500, 0]) await use('lock_conversation', { minutes })
  expect(sent('lockConversation').map(({ minutes }) => minutes)).toEqual([120, 30])

  await expect(use('lock_apps', { appNames: ['微信'] }, 'su')).rejects.toThrow('这个角色正在休眠')
  await phone.finish(rt.saveSettings({ appLock: { aiLockEnabled: false } }))
  await expect(use('lock_conversation')).rejects.toThrow('开关尚未开启')
  expect(await use('lock_apps', { appNames: [] }, 'su')).toMatchObject({ locked: [] })
  expect(await use('unlock_conversation', {}, 'su')).toEqual({ ok: true })
})

test('who wants to be asked before every lock is asked before the chat is locked, too', async () => {
  const { rt, phone, chat, sent } = await start()
  const confirm = vi.spyOn(phone.dialogs, 'confirm').mockResolvedValue(false)
  await phone.finish(rt.saveSettings({ tools: { lock_apps: 'ask' } }))
  await chat('lin', '把我锁在对话里')
  expect(confirm).toHaveBeenCalledOnce()
  expect(sent('lockConversation')).toEqual([])
})

test('the user lifts both locks; where one will not go, the other does', async () => {
  const { rt, phone, controller, cell } = await start()
  await controller.setLockedApps(['抖音'])
  await controller.lockConversation(30, '陪我', 'su')
  phone.native.surroundings.appLock.leaveApp('微信')
  expect(phone.page.hidden()).toBe(false)
  expect(await controller.consumeLockdownPullbackEvent()).toMatchObject({ ownerProfileId: 'su', pending: true })

  phone.native.fail({ method: 'unlockApps', how: 'reject' })
  await expect(rt.appLock.liftAllLocks()).rejects.toThrow()
  expect(await controller.getConversationLock()).toEqual({ active: false })
  await rt.appLock.liftAllLocks()
  expect(cell()).toBe('已授权')
})

test('taking back the leave to lock lifts what is locked, and says so when it cannot', async () => {
  const { rt, phone, controller, cell } = await start()
  await controller.setLockedApps(['抖音'])
  await controller.lockConversation(30, '陪我')
  await phone.finish(rt.appLock.letRolesLock(false))
  expect(cell()).toBe('已授权')
  expect(await controller.getConversationLock()).toEqual({ active: false })

  await phone.finish(rt.appLock.letRolesLock(true))
  await controller.setLockedApps(['抖音'])
  phone.native.fail({ method: 'unlockApps', how: 'reject' })
  await expect(phone.finish(rt.appLock.letRolesLock(false))).rejects.toThrow('立即解锁全部')
  expect(rt.records.settings().appLock.aiLockEnabled).toBe(false)
})

test('what a jealous role has locked is unlocked in the chat, too, though roles may lock nothing', async () => {
  const { phone, controller, chat, use, sent } = await start({ settings: { appLock: { aiLockEnabled: false } } })
  await controller.setJealousyConfig({ enabled: true, minutes: 45 })
  phone.native.surroundings.appLock.lingerIn('羊了个羊')
  await phone.advance(20_000)
  await chat('lin', '帮我把羊了个羊解锁')
  expect(sent('unlockApps')).toHaveLength(1)
  await expect(use('lock_apps', { appNames: ['抖音'] })).rejects.toThrow('开关尚未开启')
})

test.each(['web', 'ios', 'android'] as const)('a door that is locked in a scene is a door (%s)', async (platform) => {
  const { chat, model, storedLines } = await start({ platform, settings: { appLock: { aiLockEnabled: false } } })
  const scene = '我把门锁上了，今晚你别想走。'
  model.answers.push({ text: scene })
  await chat('lin', '放开我，别锁着我！')
  expect(model.asked).toHaveLength(1)
  expect(JSON.stringify(model.asked)).not.toContain('宿主')
  expect(await storedLines('lin')).toContain(scene)
})

test('the chat is free again when the role that locked it is deleted', async () => {
  const { rt, phone, controller, use } = await start({ others: { yu: {} } })
  await use('lock_conversation', { minutes: 60 })
  await phone.finish(rt.roles.deleteProfile('su'))
  expect(await controller.getConversationLock()).toMatchObject({ active: true })
  await phone.finish(rt.roles.deleteProfile('lin'))
  expect(await controller.getConversationLock()).toMatchObject({ active: false })
})
