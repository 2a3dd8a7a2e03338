import type { AppPlugin } from '@capacitor/app'
import type { BrowserPlugin } from '@capacitor/browser'
import type { FilesystemPlugin } from '@capacitor/filesystem'
import type { LocalNotificationsPlugin } from '@capacitor/local-notifications'
import type { PushNotificationsPlugin } from '@capacitor/push-notifications'
import type { SharePlugin } from '@capacitor/share'
import type { VemoContinuousRuntimePlugin } from './vemo-continuous-runtime'
import type { VemoMediaPlugin } from './vemo-media'
import type { VemoNotifyPlugin } from './vemo-notify'

/** Every plugin the page may call. One without an implementation on this platform rejects its calls. */
export interface PhonePlugins {
  App: AppPlugin
  Browser: BrowserPlugin
  Filesystem: FilesystemPlugin
  LocalNotifications: LocalNotificationsPlugin
  PushNotifications: PushNotificationsPlugin
  Share: SharePlugin
  VemoContinuousRuntime: VemoContinuousRuntimePlugin
  VemoMedia: VemoMediaPlugin
  VemoNotify: VemoNotifyPlugin
}
