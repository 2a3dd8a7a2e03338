export interface PromptOptions {
  /** The names of the tools that the call offers. Left out for a call without tools, whose prompt says less. */
  toolNames?: string[]
  /** The reply may end in the hidden desire tag. */
  desireTag?: boolean
}

export interface Prompts {
  /** The stable, the semi-stable and the live section, joined by the cache-break marker. */
  buildChatPrompt(roleId: string, localDate: string, options?: PromptOptions): string
  /** Who the user is, and how everybody is related; for prompts outside the chat too. */
  userContextSection(): string
}
