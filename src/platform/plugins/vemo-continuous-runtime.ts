/** Keeps the Android app's own connection to the continuous-runtime server. */
export interface VemoContinuousRuntimePlugin {
  setConfig(options: { enabled: boolean; url: string; token: string; runtimeId: string }): Promise<void>
}
