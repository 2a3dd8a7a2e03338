/**
 * What screens ask of one another. `main.ts` fills the list before any screen starts;
 * a screen that is not built yet has no line here.
 */
export interface Pages {
  goHome(): void
  goChat(): void
  refreshVemoHome(): void
  refreshConversationList(): Promise<void>
  refreshUnreadBadges(): void
  refreshSettingsHub(): Promise<void>

  openConversation(conversationId: string): Promise<void>
  /** The chat page with no conversation yet. */
  newChat(): void
  /** The chat page as it was left. */
  continueChat(): void

  openRoleConfig(): void
}

export const pages = {} as Pages

export const fillPages = (screens: Partial<Pages>): void => {
  Object.assign(pages, screens)
}
