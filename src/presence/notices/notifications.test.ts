import { expect, test, vi } from 'vitest'
import { createWithRoles, startWithRoles } from '#dev/phone/apps/test-roles'
import { startWithTools } from '#dev/phone/apps/test-tools'
import { DAY_MS } from '#src/runtime/basics/date-rules'
import { DB_STORE_KEY } from '#src/runtime/records/records'
import { setMessageAccess } from './message-access'

const request = { id: 7, title: '林', body: '喝水', characterId: 'lin', conversationId: 'c1' }

test.each([
  ['android', 'VemoNotify'],
  ['ios', 'VemoNotifyIOS'],
] as const)(
  'when the own notifier fails, the standard one rings, and a tap asks for the chat (%s)',
  async (platform, plugin) => {
    const stored = { [DB_STORE_KEY]: { conversations: [{ id: 'c1', characterId: 'lin' }] } }
    const { rt, phone } = await startWithTools({ platform, stored })
    const warned = vi.spyOn(console, 'warn').mockReturnValue()
    const opened = vi.fn()
    phone.events.on('morvik-open-conversation', opened)
    const at = phone.clock.now() + 1000
    const schedule = () => {
      phone.native.fail({ plugin, method: platform === 'ios' ? 'schedule' : 'scheduleNotification', how: 'reject' })
      return phone.finish(rt.notifications.scheduleLocalNotification({ ...request, at, kind: 'call' }))
    }
    await schedule()
    await phone.advance(1000)
    expect(phone.native.tray.all()).toMatchObject([{ shown: true, content: { sound: 'vemo-call.caf' } }])
    phone.native.outside.tapNotification()
    await phone.advance(0)
    expect(opened.mock.calls).toEqual([[{ conversationId: 'c1', characterId: 'lin', kind: 'call', scheduledAt: at }]])

    phone.native.fail({ plugin: 'LocalNotifications', method: 'schedule', how: 'reject' })
    await expect(schedule()).rejects.toThrow()
    warned.mockRestore()
  },
)

test('a notification of a chat that was deleted leads to the newest one, and of a deleted role to none', async () => {
  const { rt, phone, chat } = await startWithRoles({ platform: 'ios' })
  await chat('lin')
  const opened: unknown[] = []
  phone.events.on('morvik-open-conversation', ({ conversationId }) => opened.push(conversationId))
  const notified = async () => {
    await phone.finish(rt.notifications.scheduleLocalNotification({ ...request, at: phone.clock.now() + 1000 }))
    await phone.advance(1000)
  }
  await notified()
  const newest = rt.conversations.latestConversation('lin')!.id
  phone.native.outside.tapNotification()
  await phone.advance(0)
  await notified()
  await phone.finish(rt.roles.deleteProfile('lin'))
  phone.native.outside.tapNotification()
  await phone.advance(0)
  expect(opened).toEqual([newest, ''])
})

test.each(['android', 'ios'] as const)(
  'a question that nobody sees is told of until it is answered (%s)',
  async (platform) => {
    const { rt, phone, chat } = await startWithRoles({ platform })
    await chat('lin')
    await phone.finish(rt.notifications.requestNotificationPermission())
    const conversationId = rt.conversations.latestConversation('lin')!.id
    const context = { roleId: 'lin', conversationId, ownChat: true }
    const tool = rt.toolList.listLocalTools(context).find(({ name }) => name === 'reminder_create')!
    let answer = (_agreed: boolean) => {}
    phone.dialogs.confirm = () => new Promise((resolve) => (answer = resolve))
    const ask = () => rt.toolList.confirmToolUse(tool, { title: '起床' }, context)
    const shown = async () => {
      await phone.advance(2000)
      return phone.native.tray.all().map(({ content }) => `${content.title}：${content.body}`)
    }
    const told = ['林：有件事要你点头才能做，回来看一眼']

    const asked = ask()
    expect(await shown(), 'the user is looking at it').toEqual([])
    phone.hide()
    expect(await shown()).toEqual(told)
    phone.show()
    answer(true)
    await asked
    expect(await shown()).toEqual([])

    phone.hide()
    expect(await shown(), 'nothing is asked any more').toEqual([])
    void ask()
    expect(await shown()).toEqual(told)
    await phone.finish(rt.notifications.watchQuestions())
    expect(await shown(), 'the next start').toEqual([])
  },
)

test('an empty answer of the notifier means that no tap waits', async () => {
  const { rt, phone } = await startWithTools({ platform: 'android' })
  phone.plugins.VemoNotify = { ...phone.plugins.VemoNotify, consumePendingNotificationTap: async () => null as never }
  expect(await rt.notifications.consumeNotificationTap()).toEqual({ pending: false })
})

test('a test notification on an iPhone tells what the settings will keep from showing', async () => {
  const { rt, phone } = await startWithRoles({ platform: 'ios' })
  const told = async () => (await phone.finish(rt.notifications.testNotification())).message
  expect(await told()).toContain('系统通知设置正常（已排 1 条待送达）')
  expect(phone.native.tray.all()).toMatchObject([{ id: 9999, content: { title: '林' } }])

  phone.native.setPermission('notifications', 'denied')
  expect(await told()).toBe('通知已排上，但系统设置有问题：通知权限被拒绝：去 设置 → 通知 → vemo 打开「允许通知」')
  phone.native.answer('VemoNotifyIOS', 'diagnostics', () => ({ alert: 'enabled', lockScreen: 'enabled' }))
  expect(await told()).toMatch(/问题：通知中心被关：[^；]+；声音被关：[^；]+$/)
})

test.each(['android', 'ios', 'web'] as const)(
  'the morning call comes at its next time, until it is off (%s)',
  async (platform) => {
    const { rt, phone } = await startWithRoles({ platform })
    const set = (enabled: boolean, time: string) => phone.finish(rt.morningCall.setMorningCall({ enabled, time }))
    const ahead = () => phone.native.tray.all().map(({ at, daily }) => [new Date(at), daily !== undefined])
    const repeats = platform !== 'web'

    await set(true, '7:05')
    expect(ahead()).toEqual([[new Date(2026, 2, 4, 7, 5), repeats]])
    await set(true, '13:00')
    expect(ahead()).toEqual([[new Date(2026, 2, 3, 13), repeats]])
    await set(true, '7.05')
    expect(rt.records.settings().morningCall).toEqual({ enabled: true, time: '07:30', characterId: 'lin' })

    void rt.morningCall.setMorningCall({ enabled: true })
    await set(false, '')
    expect(ahead()).toEqual([])
  },
)

test('a morning call that the phone refuses is stored as off', async () => {
  for (const platform of ['android', 'ios'] as const) {
    const { rt, phone } = await startWithRoles({ platform })
    phone.native.setPermission('notifications', 'denied')
    expect(await phone.finish(rt.morningCall.setMorningCall({ enabled: true, time: '06:00' }))).toMatchObject({
      ok: false,
    })
    expect(rt.records.settings().morningCall).toMatchObject({ enabled: false, time: '06:00' })
    expect(await phone.finish(rt.morningCall.testMorningCall())).toMatchObject({ ok: false })
    expect(phone.native.tray.all()).toEqual([])
  }

  const { rt, phone } = await startWithRoles({ platform: 'android' })
  phone.native.fail({ plugin: 'LocalNotifications', method: 'requestPermissions', how: 'reject' })
  expect(await phone.finish(rt.morningCall.setMorningCall({ enabled: true })), 'it does not say').toMatchObject({
    ok: true,
  })
  phone.native.fail({ plugin: 'VemoNotify', method: 'setMorningCall', how: 'reject' })
  await expect(phone.finish(rt.morningCall.setMorningCall({ enabled: true }))).rejects.toThrow()
  expect(rt.records.settings().morningCall.enabled).toBe(false)

  phone.native.fail({ plugin: 'LocalNotifications', method: 'requestPermissions', how: 'hang' })
  void rt.morningCall.setMorningCall({ enabled: true })
  await phone.advance(1000)
  expect(rt.records.settings().morningCall.enabled, 'the user may end the app at that question').toBe(false)
})

test('the morning call comes again in a browser, and never in the name of a deleted role', async () => {
  const { rt, phone } = await startWithRoles()
  await phone.finish(rt.morningCall.setMorningCall({ enabled: true }))
  await phone.finish(rt.roles.deleteProfile('lin'))
  await phone.advance(1000)
  const ahead = () => phone.native.tray.all().flatMap(({ at, shown, content }) => (shown ? [] : [at, content.title]))
  expect(ahead()).toEqual([new Date(2026, 2, 4, 7, 30).getTime(), '苏'])
  await phone.advance(DAY_MS)
  expect(ahead()).toEqual([new Date(2026, 2, 5, 7, 30).getTime(), '苏'])
})

test('in a browser the morning call rings once, as the role that the user is with', async () => {
  const { rt, phone } = await startWithRoles()
  await phone.finish(rt.morningCall.setMorningCall({ enabled: true }))
  for (const roleId of ['su', 'lin', 'su']) await phone.finish(rt.roles.switchProfile(roleId))
  await phone.advance(DAY_MS)
  const rang = phone.native.tray.all().filter(({ shown }) => shown)
  expect(rang.map(({ content }) => content.title)).toEqual(['苏'])
})

test('on an iPhone the morning call names the role that will speak, as it is called now', async () => {
  const { rt, phone } = await startWithRoles({ platform: 'ios' })
  await phone.finish(rt.morningCall.setMorningCall({ enabled: true }))
  const announced = () => phone.native.tray.all().map(({ content }) => content.title)
  const changes = [
    () => rt.saveSettings({ character: { name: '阿林' } }),
    () => rt.roles.switchProfile('su'),
    () => rt.morningCall.setMorningCall({ enabled: false }),
    () => rt.roles.switchProfile('lin'),
  ]
  const titles = []
  for (const change of changes) {
    await phone.finish<unknown>(change())
    await phone.advance(1000)
    titles.push(announced())
  }
  expect(titles).toEqual([['阿林'], ['苏'], [], []])
})

test('what is switched off stops on the phone, also when that cannot be saved', async () => {
  const { rt, phone } = await startWithRoles({ platform: 'android' })
  await phone.finish(rt.morningCall.setMorningCall({ enabled: true }))
  await phone.finish(setMessageAccess(rt, true))
  const told = vi.fn(() => ({ ok: true }))
  phone.native.answer('VemoMedia', 'setMessageAccess', told)
  vi.spyOn(rt.records, 'persistSettings').mockRejectedValue(new Error('full'))
  await expect(phone.finish(rt.morningCall.setMorningCall({ enabled: false }))).rejects.toThrow('full')
  await expect(phone.finish(setMessageAccess(rt, false))).rejects.toThrow('full')
  expect(phone.native.tray.all()).toEqual([])
  expect(told).toHaveBeenCalledWith({ enabled: false }, 1)
})

test('a test notification that may not show is not promised', async () => {
  const { rt, phone } = await startWithRoles()
  phone.native.setPermission('notifications', 'denied')
  expect((await phone.finish(rt.notifications.testNotification())).message).toContain('没有通知权限')
})

test('of two test calls on an iPhone only the newer rings in the app', async () => {
  const { rt, phone } = await startWithRoles({ platform: 'ios' })
  const rang = vi.fn()
  phone.events.on('morvik-call-incoming', rang)
  await phone.finish(rt.morningCall.testMorningCall())
  await phone.advance(4000)
  const { scheduledAt } = await phone.finish(rt.morningCall.testMorningCall())
  await phone.advance(20_000)
  expect(rang.mock.calls).toEqual([[{ kind: 'call', firedAt: scheduledAt, characterId: 'lin', scheduledAt }]])
  expect(phone.native.tray.all()).toMatchObject([{ id: 9003, shown: true, content: { sound: 'vemo-call.caf' } }])
})

test('a push token is stored and handed on; one that comes too late is not', async () => {
  const { rt, phone } = await startWithRoles({ platform: 'ios' })
  const run = vi.fn()
  rt.joins.pushTokenStored = [{ tag: '', run }]
  const register = () => phone.finish(rt.systemPush.registerPushNotifications())
  const token = 'a1b2c3d4'.repeat(8)
  expect(await register()).toEqual({ ok: true, token: 'a1b2c3d4a1b2…' })

  phone.native.fail({ plugin: 'PushNotifications', method: 'register', how: 'hang' })
  expect(await register()).toEqual({ ok: false, reason: '注册超时（Apple 服务器没回）' })
  phone.native.emit('PushNotifications', 'registration', { value: 'late' })
  await phone.advance(0)
  expect([rt.records.settings().pushToken, run.mock.calls]).toEqual([token, [[token]]])

  phone.native.setPermission('notifications', 'denied')
  expect(await register()).toEqual({ ok: false, reason: '推送权限没有授予' })
})

test('the push that started the app is followed once the records are there', async () => {
  const { rt, phone } = createWithRoles({ platform: 'ios' })
  const opened = vi.fn()
  phone.events.on('morvik-open-conversation', opened)
  for (const characterId of ['su', 'gone']) {
    phone.native.emit('PushNotifications', 'pushNotificationActionPerformed', {
      notification: { data: { characterId } },
    })
  }
  const drain = () => rt.unprompted.deliver([{ roleId: 'su', content: '醒了吗' }])
  rt.joins.startSteps.unshift(() => rt.systemPush.listenForPushTaps({ configured: () => true, drain }))
  await phone.finish(rt.startUp.ready())
  await phone.advance(2000)
  const conversationId = rt.conversations.latestConversation('su')!.id
  expect(opened.mock.calls).toEqual([[{ characterId: 'su', conversationId, kind: 'message' }]])
})

test('message access that the phone refuses is not stored as given', async () => {
  const { rt, phone } = await startWithRoles({ platform: 'android' })
  phone.native.fail({ plugin: 'VemoMedia', method: 'setMessageAccess', how: 'reject' })
  for (const ok of [false, true]) {
    expect(await phone.finish(setMessageAccess(rt, true))).toEqual({ ok })
    expect(rt.records.settings().messageAccess.aiEnabled).toBe(ok)
  }
})
