import { expect, test, vi } from 'vitest'
import { startWithTools } from '../../dev/phone/test-tools'

const request = { id: 7, title: '林', body: '喝水', characterId: 'lin', conversationId: 'c1' }

test.each([
  ['android', 'VemoNotify'],
  ['ios', 'VemoNotifyIOS'],
] as const)(
  'when the own notifier fails, the standard one rings, and a tap asks for the chat (%s)',
  async (platform, plugin) => {
    const { rt, phone } = await startWithTools({ platform })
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

test('an empty answer of the notifier means that no tap waits', async () => {
  const { rt, phone } = await startWithTools({ platform: 'android' })
  phone.plugins.VemoNotify = { ...phone.plugins.VemoNotify, consumePendingNotificationTap: async () => null as never }
  expect(await rt.notifications.consumeNotificationTap()).toEqual({ pending: false })
})
