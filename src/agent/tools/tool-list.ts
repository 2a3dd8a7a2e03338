import type { ListedTool, ToolContext, ToolDefinition } from '../types'

export interface ToolList {
  /** The built-in tools that the role may use now. */
  listLocalTools(context: ToolContext): ListedTool[]
  /** Those, and the tools of the user's MCP servers. */
  listAllTools(context: ToolContext): Promise<ListedTool[]>
  listBuiltinTools(): ToolDefinition[]
  /** Returns when the call may run; fails with the sentence for the model when it may not. */
  confirmToolUse(tool: ListedTool, args: Record<string, unknown>, context: ToolContext): Promise<void>
  /** The tools one turn offers, by name. */
  toolNamesForTurn(messages: { role: string; content: string }[], context: ToolContext): Promise<string[]>
  /** The name of the tool that the user's last words plainly ask for; empty for none. */
  forcedToolChoice(messages: { role: string; content: string }[], tools: ListedTool[]): string
}
