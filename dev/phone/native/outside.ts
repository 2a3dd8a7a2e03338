import type { Device } from './device'
import type { NotificationTray, TrayEntry } from './notification-tray'
import type { SystemCall } from './plugins/call'
import { createApplePush } from './plugins/notices/apple-push'
import { answerNotify } from './plugins/notices/notices'
import { receivePush } from './plugins/notices/push'
import type { Scheduler } from './plugins/notices/scheduler'
import { asNotification } from './plugins/standard'
import type { System } from './system'

/** What people and the system do with the phone while the app looks on. */
export interface Outside {
  /** The newest notification when no id is given. Tapping one brings the app to the front. */
  tapNotification(id?: number): void
  dismissNotification(id?: number): void
  letRoleWrite: Scheduler['letRoleWrite']
  /** The platform's server lets the role write and pushes a notification; it finds words itself when given none. */
  letServerPush(roleId: string, text?: string): Promise<void>
  /** The iPhone's backend lets the role ring on the system's call screen. */
  letServerCall(roleId: string): Promise<void>
  /** Shows what the iPhone's backend has pushed by itself since the last time. */
  fetchPushes(): Promise<void>
}

export const createOutside = (
  device: Device,
  system: System,
  tray: NotificationTray,
  scheduler: Scheduler,
  call: SystemCall,
  comeToFront: () => void,
): Outside => {
  tray.onShown((entry) => {
    system.emit('Hand', 'notified', entry)
    if (entry.owner === 'LocalNotifications' && !system.inBackground()) {
      system.emit('LocalNotifications', 'localNotificationReceived', asNotification(entry))
    }
  })
  const applePush = createApplePush(system, tray, call.ring)
  const take = (id?: number): TrayEntry | undefined => {
    const entry = tray.all().findLast((one) => one.shown && (id === undefined || one.id === id))
    if (entry) tray.remove((one) => one.shown && one.id === entry.id && one.owner === entry.owner)
    return entry
  }
  return {
    tapNotification: (id) => {
      const entry = take(id)
      if (!entry) return
      if (entry.owner === 'VemoNotify') answerNotify(device, entry, true)
      else if (entry.owner === 'VemoPush') system.emit('VemoPush', 'pushTap', entry.content.extra)
      else if (entry.owner === 'PushNotifications') {
        const notification = { id: `${entry.id}`, data: entry.content.extra }
        system.emit(entry.owner, 'pushNotificationActionPerformed', { actionId: 'tap', notification })
      } else {
        const notification = asNotification(entry)
        system.emit('LocalNotifications', 'localNotificationActionPerformed', { actionId: 'tap', notification })
      }
      if (system.inBackground()) comeToFront()
      else if (device.platform === 'android') for (const name of ['pause', 'resume']) system.emit('App', name, null)
    },
    dismissNotification: (id) => {
      const entry = take(id)
      if (entry?.owner === 'VemoNotify') answerNotify(device, entry, false)
    },
    letRoleWrite: scheduler.letRoleWrite,
    letServerPush: (characterId, text) =>
      device.platform === 'ios'
        ? applePush.letServerPush(characterId, text)
        : receivePush(device, system, tray, { characterId, text }),
    letServerCall: applePush.letServerCall,
    fetchPushes: applePush.fetchPushes,
  }
}
