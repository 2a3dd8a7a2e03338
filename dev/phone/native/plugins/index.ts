/*
 * Puts together the table of plugins, by name, that fits the device's platform. It grows in
 * layers: a base for all platforms, a part shared by the phones, then what iOS or Android adds.
 * Some plugins are made here; those from the surroundings come ready-made, and only their plugin
 * half is passed on, since their other methods play the user's or the system's part.
 */
import type { Device } from '../device'
import type { NotificationTray } from '../notification-tray'
import type { Surroundings } from '../surroundings'
import type { System } from '../system'
import { createFilesystem } from './filesystem'
import { createNotify, createNotifyIos } from './notices/notices'
import { createPush } from './notices/push'
import type { Scheduler } from './notices/scheduler'
import {
  createAppLauncher,
  createCalendar,
  createContinuousRuntime,
  createGroupMemory,
  createRender,
} from './phone-features'
import { createPreferences } from './preferences'
import {
  createApp,
  createBrowser,
  createLocalNotifications,
  createPushNotifications,
  createShare,
  createSystemBars,
} from './standard'
import { createUsage } from './usage'

/** The plugins that each platform's app is built with; in a browser those that can do without a phone. */
export const createPlugins = (
  device: Device,
  system: System,
  tray: NotificationTray,
  scheduler: Scheduler,
  { bluetooth, appLock, media, voice, call }: Surroundings,
): Record<string, object> => {
  // These are created before the platform is looked at, so a browser device gets its file folders
  // made too.
  const everywhere = {
    Preferences: createPreferences(device),
    App: createApp(system),
    Browser: createBrowser(system),
    Filesystem: createFilesystem(device),
    LocalNotifications: createLocalNotifications(system, tray),
    Share: createShare(system),
    SystemBars: createSystemBars(),
  }
  // Leaving here means that the phone plugins below are not even created.
  if (device.platform === 'web') return everywhere
  const both = {
    ...everywhere,
    BluetoothLe: bluetooth.plugin,
    VemoAppLauncher: createAppLauncher(system),
    VemoCalendar: createCalendar(device),
    VemoVoice: voice.plugin,
  }
  if (device.platform === 'ios') {
    return {
      ...both,
      PushNotifications: createPushNotifications(system),
      VemoCall: call.plugin,
      VemoNotifyIOS: createNotifyIos(system, tray),
    }
  }
  // Whatever is neither web nor iOS gets the Android set.
  return {
    ...both,
    VemoAppLock: appLock.plugin,
    VemoContinuousRuntime: createContinuousRuntime(),
    VemoGroupMemory: createGroupMemory(device),
    VemoMedia: media.plugin,
    VemoNotify: createNotify(device, system, tray),
    VemoProactive: scheduler.plugin,
    VemoPush: createPush(device),
    VemoRender: createRender(device),
    VemoUsage: createUsage(system),
  }
}
