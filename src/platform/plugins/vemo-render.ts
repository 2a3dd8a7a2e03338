/** Never holds words of a chat or of the user. */
export interface RenderEvent {
  kind: string
  page: string
  error: string
}

/** Drawing of the Android web view. */
export interface VemoRenderPlugin {
  repaint(): Promise<void>
  recordEvent(event: RenderEvent): Promise<void>
  /** Also for later starts. */
  setReducedEffects(options: { enabled: boolean }): Promise<void>
  getState(): Promise<{ reducedEffects?: boolean }>
  copyDiagnostics(): Promise<void>
}
