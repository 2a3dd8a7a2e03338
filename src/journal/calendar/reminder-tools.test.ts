import { expect, test } from 'vitest'
import { startWithTools } from '#dev/phone/apps/test-tools'
import { createRuntime } from '#src/app/create-runtime'

const tea = { title: '喝水', at: '2026-03-02T11:00:00+08:00' }

test.each(['android', 'ios', 'web'] as const)('a reminder rings at its time (%s)', async (platform) => {
  const { rt, phone, use } = await startWithTools({ platform })
  await phone.finish(rt.saveSettings({ character: { name: '林' } }))
  const made = await use('reminder_create', tea)
  expect(made).toMatchObject({ ok: true, time: '星期一 2026/3/2 11:00:00', notice: { ok: true } })
  // The same reply, made anew.
  expect(await use('reminder_create', tea)).toEqual(made)
  expect(await use('reminders_list')).toMatchObject([{ title: '喝水' }])
  const rings = () => phone.native.tray.all().filter(({ shown }) => shown)
  await phone.advance(59 * 60_000)
  expect(rings()).toEqual([])
  await phone.advance(60_000)
  expect(rings()).toMatchObject([{ at: Date.parse(tea.at), content: { title: '林', body: '喝水' } }])
  expect(await use('reminders_list')).toEqual([])
})

test('a reminder that cannot ring says why', async () => {
  const { phone, use } = await startWithTools()
  expect(await use('reminder_create', { ...tea, at: '2026-03-02T09:59:00+08:00' })).toMatchObject({
    ok: true,
    notice: { ok: false, reason: '时间已过期' },
  })
  phone.native.setPermission('notifications', 'denied')
  expect(await use('reminder_create', tea)).toMatchObject({
    ok: true,
    notice: { ok: false, reason: '通知权限是 denied，去系统设置里允许 vemo 发通知' },
  })
  await expect(use('reminder_create', { ...tea, at: '明天' })).rejects.toThrow('提醒时间格式无效')
  expect(phone.native.tray.all()).toEqual([])
})

test('a browser that was closed is told again of what is ahead, and by whom', async () => {
  const { rt, phone, use } = await startWithTools()
  await phone.finish(rt.saveSettings({ character: { name: '阿澄' } }))
  await use('reminder_create', tea)
  const { content } = phone.native.tray.all()[0]!
  await phone.finish(rt.roles.createProfile({ character: { name: '李明' } }))
  phone.native.tray.remove(() => true)
  const reopened = phone.restart()
  await reopened.finish(createRuntime(reopened).startUp.ready())
  await reopened.advance(1000)
  expect(reopened.native.tray.all()).toMatchObject([{ at: Date.parse(tea.at), shown: false, content }])
})

test.each(['android', 'ios', 'web'] as const)(
  'a reminder outlives the role that made it, and does not come in its name (%s)',
  async (platform) => {
    const { rt, phone, use } = await startWithTools({ platform })
    await phone.finish(rt.saveSettings({ character: { name: '林' } }))
    await use('reminder_create', tea)
    const maker = rt.roles.activeRoleId()
    await phone.finish(rt.roles.createProfile({ character: { name: '苏' } }))
    await phone.finish(rt.roles.deleteProfile(maker))
    expect(phone.native.tray.all()).toMatchObject([{ at: Date.parse(tea.at), content: { title: '苏', body: '喝水' } }])
  },
)

test.each(['android', 'ios', 'web'] as const)(
  'a reminder made before notifications were allowed rings all the same (%s)',
  async (platform) => {
    const { phone, use } = await startWithTools({ platform })
    await phone.advance(1000)
    phone.native.setPermission('notifications', 'denied')
    await use('reminder_create', tea)
    phone.native.setPermission('notifications', 'granted')
    phone.hide()
    phone.show()
    await phone.advance(1000)
    expect(phone.native.tray.all()).toMatchObject([{ at: Date.parse(tea.at), shown: false }])
  },
)
