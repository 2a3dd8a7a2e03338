import type { ListedTool, ToolContext, ToolFailure } from '../types'

export interface ToolRunner {
  /** Permission, events, the tool itself. A failure is thrown; the model client words it for the model. */
  runTool(tool: ListedTool, args: Record<string, unknown>, context: ToolContext): Promise<unknown>
  toolFailure(tool: { name: string } | undefined, error: unknown): ToolFailure
}
