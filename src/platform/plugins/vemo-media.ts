/** Notifications, music and usage of the device, on Android. */
export interface VemoMediaPlugin {
  setMessageAccess(options: { enabled: boolean }): Promise<void>
}
