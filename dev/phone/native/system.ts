import type { PermissionState } from '@capacitor/core'
import type { Clock, HttpFetch, PlatformName } from '#src/platform/phone'

export interface NativeEvent {
  plugin: string
  name: string
  data: unknown
  /** It waits for a first listener, also across a start of the app. */
  kept: boolean
}

/** Something the phone showed outside the app. */
export interface Shown {
  what: string
  text: string
}

/** The rest of the phone, as the plugins see it. */
export interface System {
  platform: PlatformName
  clock: Clock
  /** For what the native half asks of servers by itself. */
  http: HttpFetch
  inBackground(): boolean
  sendToBackground(): void
  closeApp(): void
  show(what: string, text: string): void
  permission(name: string): PermissionState
  askPermission(name: string): PermissionState
  emit(plugin: string, name: string, data: unknown): void
}

/** Opening a system page stands for allowing there what the app asked for. */
export const openSettings = (system: System, permission: string) => (): void => {
  system.show('settings', permission)
  system.askPermission(permission)
}
