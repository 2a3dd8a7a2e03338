export interface AppLockStatus {
  /** The user allowed the accessibility service. */
  accessibilityEnabled: boolean
  /** The service answers. */
  serviceAlive: boolean
  /** A lock is in force. */
  active: boolean
  /** The system keeps the lock page from opening over other apps. */
  launchBlocked: boolean
  lockedApps: { appName: string; packageName: string }[]
}

export interface NativeConversationLock {
  active: boolean
  remainingSeconds?: number
  reason?: string
}

/** A role pulled the user back into the app while another role was with them. */
export interface LockdownPullbackEvent {
  pending: boolean
  observerProfileId?: string
  ownerProfileId?: string
}

/** The user stayed in another app for long. */
export interface JealousyEvent {
  pending: boolean
  appName?: string
  minutes?: number
}

/** Locks other apps and the conversation, on Android. Locks outlive the page. */
export interface VemoAppLockPlugin {
  getStatus(): Promise<AppLockStatus>
  lockApps(options: { appNames: string[] }): Promise<Record<string, unknown>>
  unlockApps(): Promise<Record<string, unknown>>
  lockConversation(options: {
    minutes: number
    reason: string
    ownerProfileId: string
  }): Promise<Record<string, unknown>>
  unlockConversation(): Promise<Record<string, unknown>>
  getConversationLock(): Promise<NativeConversationLock>
  setForegroundCharacter(options: { profileId: string }): Promise<Record<string, unknown>>
  consumeLockdownPullbackEvent(): Promise<LockdownPullbackEvent>
  consumeJealousyEvent(): Promise<JealousyEvent>
  setJealousyConfig(options: {
    enabled: boolean
    minutes: number
    /** What the role says on the lock page. */
    lines?: string[]
  }): Promise<Record<string, unknown>>
  setSleepConfig(options: {
    enabled: boolean
    /** Minutes after midnight. */
    startMin: number
    endMin: number
    napUntil: number
    actorDormant: boolean
  }): Promise<Record<string, unknown>>
  openAppSettings(): Promise<void>
  openAccessibilitySettings(): Promise<void>
}
