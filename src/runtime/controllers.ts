import type { VoiceMessage } from '../agent/types'
import type { JealousyEvent, LockdownPullbackEvent } from '../platform/plugins/vemo-app-lock'
import type { Runtime } from './runtime'

export interface DeviceController {
  isConnected(): boolean
  aiSetIntensity(intensity: number, seconds?: number): Promise<unknown>
}

export interface ConversationLock {
  locked?: boolean
  [field: string]: unknown
}

export interface AppLockController {
  isReady?(): boolean
  isAvailable?(): boolean
  setLockedApps(names: string[]): Promise<unknown>
  lockConversation(minutes: number, reason: string, roleId: string): Promise<unknown>
  unlockConversation(): Promise<unknown>
  getConversationLock?(): Promise<ConversationLock>
  setForegroundCharacter?(roleId: string): Promise<unknown>
  consumeLockdownPullbackEvent?(): Promise<LockdownPullbackEvent>
  consumeJealousyEvent?(): Promise<JealousyEvent>
  setJealousyConfig?(config: Record<string, unknown>): Promise<unknown>
  setSleepConfig?(config: Record<string, unknown>): Promise<unknown>
}

export interface VoiceMessageController {
  isReady(): boolean
  create(text: string): Promise<Partial<VoiceMessage> & { estimatedDuration?: number }>
}

/** Features of screens that tools may use; each slot holds at most one. */
export interface Controllers {
  device(): DeviceController | null
  appLock(): AppLockController | null
  voiceMessage(): VoiceMessageController | null
  registerDeviceController(controller?: DeviceController | null): void
  registerAppLockController(controller?: AppLockController | null): void
  registerVoiceMessageController(controller?: VoiceMessageController | null): void
}

export const createControllers = (rt: Runtime): Controllers => {
  let device: DeviceController | null = null
  let appLock: AppLockController | null = null
  let voiceMessage: VoiceMessageController | null = null
  return {
    device: () => device,
    appLock: () => appLock,
    voiceMessage: () => voiceMessage,
    registerDeviceController(controller = null) {
      device = controller
    },
    registerAppLockController(controller = null) {
      appLock = controller
      void rt.nativeSync.syncAppLockRole()
      void rt.nativeSync.syncAppLockSleep()
    },
    registerVoiceMessageController(controller = null) {
      voiceMessage = controller
    },
  }
}
