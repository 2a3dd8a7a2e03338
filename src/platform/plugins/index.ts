import type { AppPlugin } from '@capacitor/app'
import type { BrowserPlugin } from '@capacitor/browser'
import type { SystemBars } from '@capacitor/core'
import type { FilesystemPlugin } from '@capacitor/filesystem'
import type { LocalNotificationsPlugin } from '@capacitor/local-notifications'
import type { PushNotificationsPlugin } from '@capacitor/push-notifications'
import type { SharePlugin } from '@capacitor/share'
import type { BleClientInterface } from '@capacitor-community/bluetooth-le'
import type { VemoNotifyPlugin } from './notices/vemo-notify'
import type { VemoNotifyIOSPlugin } from './notices/vemo-notify-ios'
import type { VemoProactivePlugin } from './notices/vemo-proactive'
import type { VemoPushPlugin } from './notices/vemo-push'
import type { VemoAppLauncherPlugin } from './vemo-app-launcher'
import type { VemoAppLockPlugin } from './vemo-app-lock'
import type { VemoCalendarPlugin } from './vemo-calendar'
import type { VemoContinuousRuntimePlugin } from './vemo-continuous-runtime'
import type { VemoGroupMemoryPlugin } from './vemo-group-memory'
import type { VemoMediaPlugin } from './vemo-media'
import type { VemoRenderPlugin } from './vemo-render'
import type { VemoUsagePlugin } from './vemo-usage'
import type { VemoCallPlugin } from './voice/vemo-call'
import type { VemoVoicePlugin } from './voice/vemo-voice'

/** Every plugin the page may call. One without an implementation on this platform rejects its calls. */
export interface PhonePlugins {
  App: AppPlugin
  BluetoothLe: BleClientInterface
  Browser: BrowserPlugin
  Filesystem: FilesystemPlugin
  LocalNotifications: LocalNotificationsPlugin
  PushNotifications: PushNotificationsPlugin
  Share: SharePlugin
  SystemBars: typeof SystemBars

  VemoAppLauncher: VemoAppLauncherPlugin
  VemoAppLock: VemoAppLockPlugin
  VemoCalendar: VemoCalendarPlugin
  VemoCall: VemoCallPlugin
  VemoContinuousRuntime: VemoContinuousRuntimePlugin
  VemoGroupMemory: VemoGroupMemoryPlugin
  VemoMedia: VemoMediaPlugin
  VemoNotify: VemoNotifyPlugin
  VemoNotifyIOS: VemoNotifyIOSPlugin
  VemoProactive: VemoProactivePlugin
  VemoPush: VemoPushPlugin
  VemoRender: VemoRenderPlugin
  VemoUsage: VemoUsagePlugin
  VemoVoice: VemoVoicePlugin
}
