import type { CallMessage } from '../../agent/types'

/** Pictures and voices of messages: files in the phone apps, data URLs on the web. */
export interface ChatMedia {
  /** A stored path, or the value unchanged where it stays inline. */
  storeChatMedia(value: string): Promise<string>
  /** The data URL behind a stored path; empty when it cannot be read. */
  loadChatMedia(path: string): Promise<string>
  /** An address the page can show; empty when there is none. */
  resolveChatImageUrl(path: string): Promise<string>
  inlineLastImage<T extends CallMessage>(messages: T[]): Promise<T[]>
  moveInlineMediaToFiles(): Promise<boolean>
  moveEmergencySnapshot(): Promise<boolean>
}
