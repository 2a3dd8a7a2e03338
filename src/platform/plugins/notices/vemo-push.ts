import type { PluginListenerHandle } from '@capacitor/core'

export interface PushTarget {
  /** Empty when it is still to come with "pushToken". */
  clientId: string
  vendorChannel?: string
}

export interface PushTap {
  /** "tap" for an ordinary message. */
  kind: string
  characterId: string
  pendingId: string
}

/** Push messages of the phone's maker, on Android. */
export interface VemoPushPlugin {
  register(): Promise<PushTarget>
  getToken(): Promise<PushTarget>
  addListener(
    event: 'pushToken',
    listener: (data: { token?: string; value?: string; vendorChannel?: string }) => void,
  ): Promise<PluginListenerHandle>
  addListener(event: 'pushTap', listener: (data: PushTap) => void): Promise<PluginListenerHandle>
}
