import { MINUTE_MS } from '#src/runtime/basics/date-rules'
import { logFailure } from '#src/runtime/log-failure'
import { createQueue } from '#src/runtime/queue'
import type { Runtime } from '#src/runtime/runtime'
import { MORNING_CALL_NOTICE_ID, NO_PERMISSION, noticeTitle, TEST_CALL_NOTICE_ID } from './notice-rules'

export interface CallAnswer {
  ok: boolean
  message: string
}

/** The active role rings every morning: by Android's own notifier, elsewhere by a notification that sounds like a call. */
export interface MorningCall {
  /** A call that could not be ordered is stored as off. */
  setMorningCall(wish: { enabled: boolean; time?: string }): Promise<CallAnswer>
  /** Rings once, in ten seconds. */
  testMorningCall(): Promise<CallAnswer & { scheduledAt?: number }>
  /** A browser forgets what was scheduled when the page closes, and knows no repeats. */
  renewInBrowser(): Promise<void>
  /** The notification names whoever will speak: the active role, as it is called now. Holds up no save. */
  heedRecords(): void
  /** The active role takes over from a deleted one, whose name would go on ringing. */
  forgetRole(roleId: string): void
}

const TEST_CALL_MS = 10_000
/** A page that slept through the moment leaves the ringing to the notification. */
const TOO_LATE_MS = 5000

const soundTime = (time = ''): string => (/^([01]?\d|2[0-3]):[0-5]\d$/.test(time) ? time : '07:30')

const hourAndMinute = (time: string) => {
  const [hour = 0, minute = 0] = time.split(':').map(Number)
  return { hour, minute }
}

export const createMorningCall = (rt: Runtime): MorningCall => {
  const { platform, plugins, clock } = rt.phone
  /** An order that waits for the user's permission must not undo a later one. */
  const inOrder = createQueue()
  let cancelTestRing = () => {}
  let cancelRenewal = () => {}
  /** Who will ring; empty until that was scheduled. Android's own notifier hears of the active role by itself. */
  let announced = ''

  const cancel = (id: number) => plugins.LocalNotifications.cancel({ notifications: [{ id }] }).catch(() => {})
  const mayNotify = async () => {
    const { display } = await rt.notifications.requestNotificationPermission()
    // Where Android does not say, the call may well ring.
    return display === 'granted' || (platform === 'android' && display === 'unknown')
  }

  const caller = () => {
    const { id, character } = rt.roles.requireRole()
    return { kind: 'call', title: noticeTitle(character), characterId: id } as const
  }

  const renewAfter = (ring: number) => {
    cancelRenewal()
    cancelRenewal = clock.after(ring + MINUTE_MS - clock.now(), () =>
      logFailure('[morning-call]', rt.morningCall.renewInBrowser),
    )
  }

  const scheduleDaily = () => {
    const daily = hourAndMinute(soundTime(rt.records.settings().morningCall.time))
    const first = new Date(clock.now())
    first.setHours(daily.hour, daily.minute, 0, 0)
    if (first.getTime() <= clock.now()) first.setDate(first.getDate() + 1)
    if (platform === 'web') renewAfter(first.getTime())
    announced = JSON.stringify(caller())
    return rt.notifications.scheduleLocalNotification({
      ...caller(),
      id: MORNING_CALL_NOTICE_ID,
      at: first.getTime(),
      daily,
      body: '📞 TA 打来的早安电话……接一下？',
    })
  }

  const isOn = () => rt.records.settings().morningCall.enabled
  const renew = () =>
    inOrder('', async () => {
      if (!isOn()) return
      if ((await rt.notifications.checkNotificationPermission()).display !== 'granted') return
      // A browser rings for each that was ever scheduled.
      await cancel(MORNING_CALL_NOTICE_ID)
      await scheduleDaily()
    })

  const order = async (enabled: boolean, time: string): Promise<CallAnswer> => {
    if (platform === 'android') {
      await rt.nativeSync.syncNotifyAvatar()
      return plugins.VemoNotify.setMorningCall({ enabled, ...hourAndMinute(time) })
    }
    await cancel(MORNING_CALL_NOTICE_ID)
    if (!enabled) return { ok: true, message: '早安来电已关闭' }
    await scheduleDaily()
    return { ok: true, message: `每天 ${time} TA 会打电话叫你（iPhone 响铃通知版）` }
  }

  const ringInApp = (scheduledAt: number, characterId: string) => {
    cancelTestRing()
    cancelTestRing = clock.after(scheduledAt - clock.now(), () => {
      const firedAt = clock.now()
      if (firedAt - scheduledAt > TOO_LATE_MS) return
      rt.phone.events.emit('morvik-call-incoming', { kind: 'call', firedAt, characterId, scheduledAt })
    })
  }

  return {
    setMorningCall: ({ enabled, time }) =>
      inOrder('', async () => {
        const morningCall = { enabled, time: soundTime(time), characterId: rt.roles.activeRoleId() }
        let answer: CallAnswer | undefined
        try {
          // Before the switch is stored as on: whoever ends the app at that question has no call.
          if (enabled && !(await mayNotify())) {
            return { ok: false, message: '没有通知权限：去系统设置 → 通知 → vemo 里允许' }
          }
          await rt.saveSettings({ morningCall })
          answer = await order(enabled, morningCall.time)
          return answer
        } finally {
          // The switch will read off, so the call that was ordered before must not go on ringing.
          if (!answer?.ok) await logFailure('[morning-call]', () => order(false, morningCall.time))
          if (enabled && !answer?.ok) await rt.saveSettings({ morningCall: { ...morningCall, enabled: false } })
        }
      }),

    async testMorningCall() {
      if (!(await mayNotify())) return { ok: false, message: NO_PERMISSION }
      if (platform === 'android') {
        await rt.nativeSync.syncNotifyAvatar()
        return plugins.VemoNotify.testMorningCall()
      }
      await cancel(TEST_CALL_NOTICE_ID)
      const at = clock.now() + TEST_CALL_MS
      const call = { ...caller(), id: TEST_CALL_NOTICE_ID, at, body: '📞 TA 想和你通话（试打，10 秒后响）' }
      await rt.notifications.scheduleLocalNotification(call)
      if (platform === 'ios') ringInApp(at, call.characterId)
      return { ok: true, scheduledAt: at, message: '10 秒后来电；留在 App 内会直接弹出，锁屏或后台会收到响铃通知' }
    },

    async renewInBrowser() {
      if (platform === 'web') await renew()
    },

    heedRecords() {
      if (platform === 'android' || !isOn() || announced === JSON.stringify(caller())) return
      void logFailure('[morning-call]', renew)
    },

    forgetRole(roleId) {
      const { characterId, ...wish } = rt.records.settings().morningCall
      if (!wish.enabled || characterId !== roleId) return
      void logFailure('[morning-call]', () => rt.morningCall.setMorningCall(wish))
    },
  }
}
