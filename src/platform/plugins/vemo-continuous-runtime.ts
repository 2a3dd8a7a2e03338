/** The native half of the continuous runtime's client, on Android. */
export interface VemoContinuousRuntimePlugin {
  setConfig(options: { enabled: boolean; url: string; token: string; runtimeId: string }): Promise<void>
}
