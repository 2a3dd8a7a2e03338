import { App } from '@capacitor/app'
import { Browser } from '@capacitor/browser'
import { registerPlugin, SystemBars } from '@capacitor/core'
import { Filesystem } from '@capacitor/filesystem'
import { LocalNotifications } from '@capacitor/local-notifications'
import { PushNotifications } from '@capacitor/push-notifications'
import { Share } from '@capacitor/share'
import type { BleClientInterface } from '@capacitor-community/bluetooth-le'
import type { PhonePlugins } from '../plugins'

let bluetooth: BleClientInterface | undefined

/** Most people have no toy, so this client comes with its first call. From then on it is called at once. */
const lateBluetooth = new Proxy({} as BleClientInterface, {
  get:
    (_, operation: keyof BleClientInterface) =>
    async (...args: never[]) => {
      bluetooth ??= (await import('@capacitor-community/bluetooth-le')).BleClient
      return (bluetooth[operation] as (...args: never[]) => unknown)(...args)
    },
})

export const createPlugins = (): PhonePlugins => ({
  App,
  BluetoothLe: lateBluetooth,
  Browser,
  Filesystem,
  LocalNotifications,
  PushNotifications,
  Share,
  SystemBars,

  VemoAppLauncher: registerPlugin('VemoAppLauncher'),
  VemoAppLock: registerPlugin('VemoAppLock'),
  VemoCalendar: registerPlugin('VemoCalendar'),
  VemoCall: registerPlugin('VemoCall'),
  VemoContinuousRuntime: registerPlugin('VemoContinuousRuntime'),
  VemoGroupMemory: registerPlugin('VemoGroupMemory'),
  VemoMedia: registerPlugin('VemoMedia'),
  VemoNotify: registerPlugin('VemoNotify'),
  VemoNotifyIOS: registerPlugin('VemoNotifyIOS'),
  VemoProactive: registerPlugin('VemoProactive'),
  VemoPush: registerPlugin('VemoPush'),
  VemoRender: registerPlugin('VemoRender'),
  VemoUsage: registerPlugin('VemoUsage'),
  VemoVoice: registerPlugin('VemoVoice'),
})
