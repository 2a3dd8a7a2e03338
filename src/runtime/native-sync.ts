/** Mirrors of runtime state in native plugins. None of these fails: a failure is logged. */
export interface NativeSync {
  syncNotifyAvatar(): Promise<void>
  syncAppLockRole(): Promise<void>
  syncAppLockSleep(): Promise<void>
  syncRuntimeNativeConfig(): Promise<void>
}
