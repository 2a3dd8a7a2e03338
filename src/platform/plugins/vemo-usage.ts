/** How long the user was in which app, on Android. */
export interface VemoUsagePlugin {
  getUsageSummary(options: { hours: number }): Promise<Record<string, unknown>>
  isPermitted(): Promise<{ permitted: boolean }>
  openUsageSettings(): Promise<void>
}
