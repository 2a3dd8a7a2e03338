import { App } from '@capacitor/app'
import { Browser } from '@capacitor/browser'
import { registerPlugin, SystemBars } from '@capacitor/core'
import { Filesystem } from '@capacitor/filesystem'
import { LocalNotifications } from '@capacitor/local-notifications'
import { PushNotifications } from '@capacitor/push-notifications'
import { Share } from '@capacitor/share'
import { BleClient } from '@capacitor-community/bluetooth-le'
import type { PhonePlugins } from '../plugins'

export const createPlugins = (): PhonePlugins => ({
  App,
  BluetoothLe: BleClient,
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
