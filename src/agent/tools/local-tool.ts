import type { ToolContext, ToolDefinition } from '../types'

export type ToolInput = Record<string, unknown>

/** A tool of the app: what the model reads of it, when it is offered, and what it does. */
export interface LocalTool extends ToolDefinition {
  /** One of the 24 tools every install knows; the others join the list after them. */
  core?: boolean
  /** Feature switches, platform, data present. Permissions are the list's own business. */
  offered?(context: ToolContext): boolean
  /** What this role reads of the tool in place of the texts above: a role described as a minor reads less. */
  textsFor?(context: ToolContext): Partial<Pick<ToolDefinition, 'description' | 'inputSchema'>>
  /** Listed although its permission is "deny". */
  listedWhenDenied?: boolean
  /** Answers a JSON-able value, or fails with the sentence that the model is shown. */
  run(input: ToolInput, context: ToolContext): Promise<unknown>
}
