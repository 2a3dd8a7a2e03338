export interface PhoneNotification {
  app: string
  title: string
  text: string
}

/** Music and notifications of other apps, on Android. */
export interface VemoMediaPlugin {
  /** Whether notifications of other apps are collected at all. */
  setMessageAccess(options: { enabled: boolean }): Promise<{ ok: boolean }>
  getNowPlaying(): Promise<Record<string, unknown>>
  playFromSearch(options: { query: string; appName: string }): Promise<Record<string, unknown>>
  getRecentMessages(options: { limit: number }): Promise<{ messages: PhoneNotification[] }>
  isPermitted(): Promise<{ permitted: boolean }>
  openNotificationSettings(): Promise<void>
}
