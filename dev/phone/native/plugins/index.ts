import type { Device } from '../device'
import type { NotificationTray } from '../notification-tray'
import type { System } from '../system'
import { createBluetooth } from './bluetooth'
import { createFilesystem } from './filesystem'
import { createNotify, createNotifyIos } from './notices'
import {
  createAppLauncher,
  createAppLock,
  createCalendar,
  createContinuousRuntime,
  createGroupMemory,
  createMedia,
  createRender,
  createUsage,
} from './phone-features'
import { createPreferences } from './preferences'
import { createPush } from './push'
import type { Scheduler } from './scheduler'
import {
  createApp,
  createBrowser,
  createLocalNotifications,
  createPushNotifications,
  createShare,
  createSystemBars,
} from './standard'
import { createCall, createVoice } from './voice'

/** The plugins that each platform's app is built with; in a browser those that can do without a phone. */
export const createPlugins = (
  device: Device,
  system: System,
  tray: NotificationTray,
  scheduler: Scheduler,
): Record<string, object> => {
  const everywhere = {
    Preferences: createPreferences(device),
    App: createApp(system),
    Browser: createBrowser(system),
    Filesystem: createFilesystem(device),
    LocalNotifications: createLocalNotifications(system, tray),
    Share: createShare(system),
    SystemBars: createSystemBars(),
  }
  if (device.platform === 'web') return everywhere
  const both = {
    ...everywhere,
    BluetoothLe: createBluetooth(system),
    VemoAppLauncher: createAppLauncher(system),
    VemoCalendar: createCalendar(device),
    VemoVoice: createVoice(device, system),
  }
  if (device.platform === 'ios') {
    return {
      ...both,
      PushNotifications: createPushNotifications(system),
      VemoCall: createCall(system),
      VemoNotifyIOS: createNotifyIos(system, tray),
    }
  }
  return {
    ...both,
    VemoAppLock: createAppLock(device, system),
    VemoContinuousRuntime: createContinuousRuntime(),
    VemoGroupMemory: createGroupMemory(device),
    VemoMedia: createMedia(system),
    VemoNotify: createNotify(device, system, tray),
    VemoProactive: scheduler.plugin,
    VemoPush: createPush(device),
    VemoRender: createRender(device),
    VemoUsage: createUsage(system),
  }
}
