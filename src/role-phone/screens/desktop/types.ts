import type { OpenPhone } from '../page/phone-view'

/** What one of the desktop's own apps gets. Once its page was left, what it draws or tells is dropped. */
export interface AppPage {
  phone: OpenPhone
  /** Empty for a role without a name. */
  ownerName: string
  isOpen(): boolean
  onLeave(task: () => void): void
  draw(content: unknown): void
  /** Writes the status line. */
  tell(text: string): void
  /** A failure goes to the status line. */
  attempt(work: () => unknown): Promise<void>
  /** Closes the page for something that would lie under it. */
  leaveFor(go: () => unknown): void
}
