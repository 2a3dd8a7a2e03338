export interface VemoAppLauncherPlugin {
  openApp(options: { appName: string }): Promise<{ appName?: string; packageName?: string }>
  /** Outside the app. */
  openUrl(options: { url: string }): Promise<Record<string, unknown>>
  /** Outside the app. */
  openDownload(options: { url: string }): Promise<void>
}
