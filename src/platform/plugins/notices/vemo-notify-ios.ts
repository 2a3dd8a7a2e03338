/** How the system treats the app's notifications; each setting is "enabled" when it is on. */
export interface NotificationDiagnostics {
  authorizationStatus: string
  alert: string
  notificationCenter: string
  lockScreen: string
  sound: string
  pendingCount?: number
}

/** Notifications of the iOS app. */
export interface VemoNotifyIOSPlugin {
  schedule(options: {
    id: number
    /** Milliseconds since the epoch; or `on`, for every day at this time. */
    at?: number
    on?: { hour: number; minute: number }
    title: string
    body: string
    /** A sound file of the app. */
    sound: string
    /** Comes back with a tap. */
    extra: Record<string, unknown>
  }): Promise<void>
  diagnostics(): Promise<NotificationDiagnostics>
}
