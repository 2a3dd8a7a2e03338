export interface PromptOptions {
  toolNames?: string[]
  desireTag?: boolean
}

export interface Prompts {
  /** The stable, the semi-stable and the live section, joined by the cache-break marker. */
  buildChatPrompt(roleId: string, localDate: string, options?: PromptOptions): string
  /** Who the user is, for prompts outside the chat. */
  userContextSection(roleId: string): string
}
