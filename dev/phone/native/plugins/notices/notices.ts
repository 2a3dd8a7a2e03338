/*
 * Schedules the app's own notifications and its morning call in the tray, and keeps what the user
 * did with them until the app asks. A tap or an answered call is written to the device by
 * answerNotify; the Android plugin's consume methods read it and clear it. The iOS plugin only
 * schedules and reports, since its taps go another way.
 */
import type { VemoNotifyPlugin } from '#src/platform/plugins/notices/vemo-notify'
import type { VemoNotifyIOSPlugin } from '#src/platform/plugins/notices/vemo-notify-ios'
import { type Device, remembered } from '../../device'
import { type NotificationTray, nextDaily, type TrayEntry } from '../../notification-tray'
import type { NativePlugin } from '../../plugin'
import type { System } from '../../system'

/**
 * Fixed ids let a later call find and remove the entry again.
 */
const MORNING_CALL = -1
const TEST_CALL = -2

/**
 * Both sides must name the same key, so answerNotify and the plugin reach the stored value through
 * these two.
 */
const pendingTap = (device: Device) => remembered<string | null>(device, 'notification-tap', null)
const pendingCall = (device: Device) => remembered<string | null>(device, 'morning-call', null)

/** The user taps one of the notifications or wipes it away; for a call that is taking it or not. */
export const answerNotify = (device: Device, { content }: TrayEntry, tapped: boolean) => {
  const { kind, characterId } = content.extra
  // Wiping a call away counts as declining it, while wiping away another notification leaves no
  // trace.
  if (kind === 'call') pendingCall(device).set(tapped ? 'accepted' : 'declined')
  else if (tapped) pendingTap(device).set(characterId)
}

export const createNotify = (
  device: Device,
  { clock }: System,
  tray: NotificationTray,
): NativePlugin<VemoNotifyPlugin> => {
  const owner = 'VemoNotify'
  const face = remembered(device, 'notification-face', { dataUrl: '', name: 'vemo' })
  // The name is read when the call is scheduled, so a later setAvatar does not change a call
  // already in the tray.
  const ring = (id: number, at: number, daily?: number) =>
    tray.schedule({ id, owner, at, daily, content: { title: face.get().name, body: '📞', extra: { kind: 'call' } } })
  return {
    setAvatar: (next) => face.set(next),
    scheduleNotification: ({ id, at, title, body, characterId }) =>
      tray.schedule({ id, owner, at, content: { title, body, extra: { characterId } } }),
    // The tray is shared, and another owner may use the same id, so both must match.
    cancelNotification: ({ id }) => tray.remove((entry) => entry.owner === owner && entry.id === id),
    setMorningCall: ({ enabled, hour, minute }) => {
      // Removing first serves both cases: switching off ends here, and setting a new time does not
      // leave two calls.
      tray.remove((entry) => entry.owner === owner && entry.id === MORNING_CALL)
      // Minutes since midnight: 7:30 gives 7 * 60 + 30 = 450.
      const minutes = hour * 60 + minute
      if (enabled) ring(MORNING_CALL, nextDaily(clock.now(), minutes), minutes)
      return { ok: true, message: enabled ? '早安来电已打开' : '早安来电已关闭' }
    },
    testMorningCall: () => {
      const scheduledAt = clock.now() + 10_000
      ring(TEST_CALL, scheduledAt)
      return { ok: true, message: '10 秒后来电', scheduledAt }
    },
    // Reading clears the value, so one tap is reported once.
    consumePendingNotificationTap: () => {
      const characterId = pendingTap(device).get()
      pendingTap(device).set(null)
      return characterId === null ? { pending: false } : { pending: true, characterId }
    },
    consumePendingCall: () => {
      const status = pendingCall(device).get()
      pendingCall(device).set(null)
      return status === null ? { pending: false } : { pending: true, status }
    },
  }
}

export const createNotifyIos = (
  { clock, permission }: System,
  tray: NotificationTray,
): NativePlugin<VemoNotifyIOSPlugin> => ({
  schedule: ({ id, at, on, title, body, sound, extra }) => {
    const daily = on && on.hour * 60 + on.minute
    // Compared with undefined because midnight gives 0, which is a valid daily time. Without a
    // daily time or a moment, the notification is due now.
    const first = daily === undefined ? (at ?? clock.now()) : nextDaily(clock.now(), daily)
    // The system hands the taps of an app's notifications to the standard plugin.
    tray.schedule({ id, owner: 'LocalNotifications', at: first, daily, content: { title, body, sound, extra } })
  },
  diagnostics: () => {
    const on = permission('notifications') === 'granted' ? 'enabled' : 'disabled'
    return {
      authorizationStatus: permission('notifications') === 'denied' ? 'denied' : 'authorized',
      alert: on,
      notificationCenter: on,
      lockScreen: on,
      sound: on,
      pendingCount: tray.all().filter((entry) => !entry.shown).length,
    }
  },
})
