import type { ToolExecution } from '../types'

/** What the tool of that name answered each time it succeeded. */
export const successfulOutputs = (executions: ToolExecution[], toolName: string): Record<string, unknown>[] =>
  executions
    .filter(({ name }) => name === toolName)
    .map(({ output }) => (output ?? {}) as Record<string, unknown>)
    .filter(({ ok }) => ok === true)
