/*
 * Plays the part of Android's access to notifications: the song that is playing and the messages
 * of other apps. Two switches guard the messages: the system's permission, and the app's own
 * setting for collecting them. Messages come in through receive and are read back through
 * getRecentMessages, newest first.
 */
import type { PhoneNotification, VemoMediaPlugin } from '#src/platform/plugins/vemo-media'
import { type Device, remembered } from '../device'
import { type NativePlugin, refuse } from '../plugin'
import { openSettings, type System } from '../system'

export interface Media {
  plugin: NativePlugin<VemoMediaPlugin>
  /** Another app shows a notification. It is collected only while the user allows that. */
  receive(message: PhoneNotification): void
}

const EARLIER = [
  { app: '微信', title: '妈妈', text: '周末回来吃饭吗？' },
  { app: '日历', title: '牙医', text: '明天 15:30' },
]

/** Android tells of other apps' music and messages through one right, the access to notifications. */
export const createMedia = (device: Device, system: System): Media => {
  const collects = remembered(device, 'message-access', false)
  const messages = remembered(device, 'other-notifications', EARLIER)
  // Set only by playFromSearch, and held in this closure rather than in the device's store.
  let song: { title: string; app: string } | undefined

  const permitted = () => system.permission('notification-access') === 'granted'
  const needPermission = () => {
    if (!permitted()) refuse('通知使用权未授权')
  }

  return {
    plugin: {
      isPermitted: () => ({ permitted: permitted() }),
      openNotificationSettings: openSettings(system, 'notification-access'),
      setMessageAccess: ({ enabled }) => {
        if (enabled !== collects.get()) collects.set(enabled)
        return { ok: true }
      },
      getNowPlaying: () => {
        needPermission()
        // With no song, spreading undefined adds nothing, and the reply is just playing: false.
        return { playing: Boolean(song), ...song }
      },
      playFromSearch: ({ query, appName }) => {
        system.show('music', [query, appName].filter(Boolean).join(' · '))
        // The search has been shown by now, but without the permission no song is noted.
        if (!permitted()) return { ok: false, via: 'launch_no_permission' }
        song = { title: query, app: appName || '音乐' }
        return { ok: true, via: 'session_verified', nowPlaying: query }
      },
      getRecentMessages: ({ limit }) => {
        needPermission()
        // A missing permission is refused above; collecting switched off merely gives an empty
        // list.
        return { messages: collects.get() ? messages.get().slice(0, limit) : [] }
      },
    },
    receive(message) {
      system.show('message', `${message.app} · ${message.title}：${message.text}`)
      // The newest goes first, and beyond 40 the oldest drops out.
      if (permitted() && collects.get()) messages.set([message, ...messages.get()].slice(0, 40))
    },
  }
}
