import type { PhoneNotification } from '#src/platform/plugins/vemo-media'
import type { Fault, NativeCall } from '../native/native'
import type { TrayEntry } from '../native/notification-tray'
import type { AppLockTrouble } from '../native/plugins/app-lock'
import type { ToyTrouble } from '../native/plugins/bluetooth'
import type { MicrophoneUse } from '../native/plugins/voice/microphone'
import type { Speech } from '../native/plugins/voice/speaker'
import type { NativeEvent } from '../native/system'

/** All that the page's bridge has to know before the page starts. */
export interface PhoneSetup {
  platform: 'android' | 'ios'
  /** Counts the pages that this phone has shown. */
  page: number
  /** Names of the methods of each plugin. */
  plugins: Record<string, string[]>
  reducedEffects: boolean
}

export interface PageMessage {
  id: number
  plugin: string
  method: string
  options?: unknown
}

export type PhoneMessage =
  | { answerTo: number; answer?: unknown }
  | { answerTo: number; error: { message: string; code?: string } }
  | { event: NativeEvent }

/** What the phone's HTTP stack tells of an answer; its body follows. */
export type PhoneAnswer = { url: string; status: number; headers: [string, string][] } | { error: string }

/**
 * What a hand at the phone can do. The page reaches it as one more plugin, whose events tell what
 * the phone has "shown" outside the app, that it "notified" the user, and that the app has "closed" itself.
 */
export interface Hand {
  setBackground(options: { background: boolean }): void
  tapNotification(options: { id?: number }): void
  letRoleWrite(options: { text?: string }): void
  letServerPush(options: { roleId: string; text?: string }): void
  letServerCall(options: { roleId: string }): void
  /** On the iPhone's own call screen. */
  answerCall(): void
  hangUpCall(): void
  openApp(options: { appName: string }): void
  lingerInApp(options: { appName: string }): void
  troubleAppLock(options: { trouble: AppLockTrouble }): void
  troubleToy(options: { trouble: ToyTrouble }): void
  toyLevel(): number
  receiveMessage(message: PhoneNotification): void
  say(options: { text: string }): void
  hear(options: { text: string }): void
  sayNothing(): void
  failRecognition(options: { message?: string }): void
  microphone(): MicrophoneUse
  speaking(): Speech | null
  followSpeech(options: { id: number; ended: boolean }): void
  fail(fault: Fault): void
  notifications(): TrayEntry[]
  calls(): NativeCall[]
  emit(options: { plugin: string; name: string; data: unknown }): void
}

/** The phone for whoever holds it: the panel, and journeys through `window.simulatedPhone`. */
export interface PhoneInHand {
  do<Action extends keyof Hand>(action: Action, ...options: Parameters<Hand[Action]>): Promise<ReturnType<Hand[Action]>>
  setOnline(online: boolean): void
  pressBack(): void
  ring(characterId: string): void
  /** What the page has thrown and nobody caught, for drivers that cannot hear it themselves. */
  pageErrors: string[]
}

declare global {
  interface Window {
    simulatedPhone?: PhoneInHand
  }
}
