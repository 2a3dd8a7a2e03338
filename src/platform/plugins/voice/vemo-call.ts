import type { PluginListenerHandle } from '@capacitor/core'

/** A call on the system's own call screen, and the addresses to which the phone can be called. */
export interface NativeCallState {
  id?: string
  /** The calling role. */
  characterId?: string
  state?: 'incoming' | 'answered' | 'connected' | 'ended' | 'declined' | 'missed' | 'failed'
  /** For calls. */
  token?: string
  /** For ordinary messages. */
  pushToken?: string
  environment?: 'sandbox' | 'production'
  at?: number
  answeredAt?: number
  connectedAt?: number
  /** The call may use microphone and loudspeaker now. */
  audioActive?: boolean
}

/** Calls through the system's call screen, on iOS. */
export interface VemoCallPlugin {
  getState(): Promise<NativeCallState>
  register(): Promise<void>
  answer(): Promise<void>
  end(): Promise<void>
  /** The role's voice can be heard now. */
  connected(): Promise<void>
  recordStage(options: { stage: string }): Promise<void>
  addListener(event: 'callState', listener: (state: NativeCallState) => void): Promise<PluginListenerHandle>
}
