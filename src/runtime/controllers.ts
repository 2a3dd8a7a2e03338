import type { VoiceMessage } from '#src/agent/types'
import type {
  JealousyEvent,
  LockdownPullbackEvent,
  NativeConversationLock,
  VemoAppLockPlugin,
} from '#src/platform/plugins/vemo-app-lock'
import type { Runtime } from './runtime'

export interface DeviceController {
  isConnected(): boolean
  aiSetIntensity(intensity: number, seconds?: number): Promise<unknown>
}

type Answer = Promise<Record<string, unknown>>

/** Without the plugin the three lock operations fail, and the others answer that there is nothing. */
export interface AppLockController {
  isAvailable(): boolean
  /** The user had allowed the service when the status was last read. */
  isReady(): boolean
  /** An empty list unlocks every app. */
  setLockedApps(names: string[]): Answer
  lockConversation(minutes: number, reason: string, roleId?: string): Answer
  unlockConversation(): Answer
  getConversationLock(): Promise<NativeConversationLock>
  setForegroundCharacter(roleId: string): Answer
  consumeLockdownPullbackEvent(): Promise<LockdownPullbackEvent>
  consumeJealousyEvent(): Promise<JealousyEvent>
  setJealousyConfig: VemoAppLockPlugin['setJealousyConfig']
  setSleepConfig: VemoAppLockPlugin['setSleepConfig']
}

export interface VoiceMessageController {
  /** For that role, else for the active one. */
  isReady(roleId?: string): boolean
  create(text: string, roleId?: string): Promise<Partial<VoiceMessage> & { estimatedDuration?: number }>
}

/** What features lend to tools; each slot holds at most one. */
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
