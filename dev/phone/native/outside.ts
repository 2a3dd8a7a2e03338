import type { Device } from './device'
import type { NotificationTray, TrayEntry } from './notification-tray'
import { answerNotify, writeProactively } from './plugins/notices'
import { asNotification } from './plugins/standard'
import type { System } from './system'

/** What people and the system do with the phone while the app looks on. */
export interface Outside {
  /** The newest notification when no id is given. Tapping one brings the app to the front. */
  tapNotification(id?: number): void
  dismissNotification(id?: number): void
  /** The scheduler of the Android app lets a role write; the first that may when none is named. */
  letRoleWrite(text: string, roleId?: string): void
}

export const createOutside = (
  device: Device,
  system: System,
  tray: NotificationTray,
  comeToFront: () => void,
): Outside => {
  tray.onShown((entry) => {
    system.emit('Hand', 'notified', entry)
    if (entry.owner === 'LocalNotifications' && !system.inBackground()) {
      system.emit('LocalNotifications', 'localNotificationReceived', asNotification(entry))
    }
  })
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
      else {
        const notification = asNotification(entry)
        system.emit('LocalNotifications', 'localNotificationActionPerformed', { actionId: 'tap', notification })
      }
      comeToFront()
    },
    dismissNotification: (id) => {
      const entry = take(id)
      if (entry?.owner === 'VemoNotify') answerNotify(device, entry, false)
    },
    letRoleWrite: (text, roleId) => writeProactively(device, tray, text, roleId),
  }
}
