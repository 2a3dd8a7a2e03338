/*
 * Answers the calls of several standard Capacitor plugins for the simulated phone. Handlers either
 * give a fixed answer, do nothing, or pass the call on to the shared `System`, which holds
 * permissions, the clock and what is shown. Local notifications alone go through the tray: a
 * schedule becomes an entry there, and the lists read entries back into the plugin's form. Because
 * entries in the tray carry an owner, the reads and removals here pick out their own by it.
 */
import type { AppPlugin } from '@capacitor/app'
import type { BrowserPlugin } from '@capacitor/browser'
import type { SystemBars } from '@capacitor/core'
import type { LocalNotificationSchema, LocalNotificationsPlugin } from '@capacitor/local-notifications'
import type { PushNotificationsPlugin } from '@capacitor/push-notifications'
import type { SharePlugin } from '@capacitor/share'
import { type NotificationTray, nextDaily, type TrayEntry } from '../notification-tray'
import { type NativePlugin, refuse } from '../plugin'
import type { System } from '../system'
import { APPLE_PUSH_TOKEN } from './notices/apple-push'

export const createApp = (system: System): NativePlugin<AppPlugin> => ({
  getInfo: () => ({ name: 'vemo', id: 'app.vemo', version: '3.12', build: '42' }),
  getState: () => ({ isActive: !system.inBackground() }),
  getAppLanguage: () => ({ value: 'zh' }),
  getLaunchUrl: () => undefined,
  toggleBackButtonHandler: () => {},
  exitApp: () => system.closeApp(),
  minimizeApp: () => system.sendToBackground(),
})

export const createBrowser = (system: System): NativePlugin<BrowserPlugin> => ({
  open: ({ url }) => system.show('browser', url || refuse('Must provide a URL to open')),
  close: () => {},
})

export const createShare = (system: System): NativePlugin<SharePlugin> => ({
  canShare: () => ({ value: true }),
  share: ({ title, text, url, files }) => {
    // Missing parts drop out before the join, so the joined text is empty just when nothing was
    // given, and that is refused.
    const shared = [title, text, url, ...(files ?? [])].filter(Boolean)
    system.show('share', shared.join('\n') || refuse('Must provide a URL or Message or files'))
    return { activityType: '' }
  },
})

const owner = 'LocalNotifications'

/**
 * Translates a notification into a tray entry with one due time. `schedule.on` gives a daily
 * entry, `schedule.at` a single one, and no schedule means due at `now`. Whatever is neither id
 * nor schedule travels along as `content`.
 */
const entryOf = (notification: LocalNotificationSchema, now: number): Omit<TrayEntry, 'shown'> => {
  const { id, schedule, ...content } = notification
  if (!Number.isInteger(id) || Math.abs(id) > 2 ** 31) refuse(`Not a 32-bit notification id: ${id}`)
  if (schedule?.on) {
    // A missing hour or minute counts as 0. Any further field, such as a weekday, stays in `rest`
    // and is refused rather than ignored.
    const { hour = 0, minute = 0, ...rest } = schedule.on
    if (Object.keys(rest).length) refuse('The simulated phone repeats notifications by hour and minute only')
    // The time of day is counted in minutes: 7:30 gives 7 * 60 + 30 = 450, used for the first due
    // time and kept in `daily` for the repeats.
    return { id, owner, at: nextDaily(now, hour * 60 + minute), daily: hour * 60 + minute, content }
  }
  if (schedule?.every || schedule?.repeats) refuse('The simulated phone repeats notifications by "on" only')
  return { id, owner, at: schedule?.at ? new Date(schedule.at).getTime() : now, content }
}

/**
 * The way back from the tray. A daily entry also comes out with a plain `at`, not with the `on` it
 * was scheduled by.
 */
export const asNotification = ({ id, at, content }: TrayEntry): LocalNotificationSchema => ({
  ...content,
  id,
  schedule: { at: new Date(at) },
})

export const createLocalNotifications = (
  system: System,
  tray: NotificationTray,
): NativePlugin<LocalNotificationsPlugin> => {
  const own = (shown: boolean) => tray.all().filter((entry) => entry.owner === owner && entry.shown === shown)
  // `shown` must match too, so cancelling id 5 leaves a delivered notification 5 in place, and
  // removing the delivered one leaves a pending 5.
  const remove = (shown: boolean, ids: number[]) =>
    tray.remove((entry) => entry.owner === owner && entry.shown === shown && ids.includes(entry.id))
  return {
    checkPermissions: () => ({ display: system.permission('notifications') }),
    requestPermissions: () => ({ display: system.askPermission('notifications') }),
    areEnabled: () => ({ value: system.permission('notifications') === 'granted' }),
    schedule: ({ notifications }) => {
      // Entries go in one by one: when the third is refused, the first two are already scheduled.
      for (const notification of notifications) tray.schedule(entryOf(notification, system.clock.now()))
      return { notifications: notifications.map(({ id }) => ({ id })) }
    },
    cancel: ({ notifications }) =>
      remove(
        false,
        notifications.map(({ id }) => id),
      ),
    cancelAll: () => tray.remove((entry) => entry.owner === owner && !entry.shown),
    getPending: () => ({ notifications: own(false).map(asNotification) }),
    getDeliveredNotifications: () => ({ notifications: own(true).map(asNotification) }),
    removeDeliveredNotifications: ({ notifications }) =>
      remove(
        true,
        notifications.map(({ id }) => id),
      ),
    removeAllDeliveredNotifications: () => tray.remove((entry) => entry.owner === owner && entry.shown),
  }
}

export const createPushNotifications = (system: System): NativePlugin<PushNotificationsPlugin> => ({
  checkPermissions: () => ({ receive: system.permission('notifications') }),
  requestPermissions: () => ({ receive: system.askPermission('notifications') }),
  // The token travels in the `registration` event and not in the result of the call, so the app
  // has to listen for it.
  register: () => system.emit('PushNotifications', 'registration', { value: APPLE_PUSH_TOKEN }),
  unregister: () => {},
  removeAllDeliveredNotifications: () => {},
})

export const createSystemBars = (): NativePlugin<typeof SystemBars> => ({
  setStyle: () => {},
  setAnimation: () => {},
  show: () => {},
  hide: () => {},
})
