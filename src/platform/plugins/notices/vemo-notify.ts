/** The last tapped notification that nobody has handled yet; reading it clears it. */
export interface PendingNotificationTap {
  pending: boolean
  characterId?: string
}

/** The last morning call; any status but "accepted" means that the user didn't take it. Reading it clears it. */
export interface PendingCall {
  pending: boolean
  status?: string
}

/** Notifications and ringing calls of the Android app. */
export interface VemoNotifyPlugin {
  scheduleNotification(options: {
    id: number
    /** Milliseconds since the epoch. */
    at: number
    title: string
    body: string
    characterId: string
  }): Promise<void>
  cancelNotification(options: { id: number }): Promise<void>
  /** The face and name that notifications show. */
  setAvatar(options: { dataUrl: string; name: string }): Promise<void>
  /** Rings every day at this time. */
  setMorningCall(options: { enabled: boolean; hour: number; minute: number }): Promise<{ ok: boolean; message: string }>
  testMorningCall(): Promise<{ ok: boolean; message: string; scheduledAt?: number }>
  consumePendingNotificationTap(): Promise<PendingNotificationTap>
  consumePendingCall(): Promise<PendingCall>
}
