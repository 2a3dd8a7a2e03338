export interface PromptContext {
  roleId: string
  /** The names of the tools that the turn offers. */
  toolNames: string[]
  localDate: string
}

/** One row of the prompt's live section: its text, or an empty one when there is nothing to say. */
export type PromptRow = (context: PromptContext) => string
