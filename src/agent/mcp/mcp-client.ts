import type { JsonSchema, McpServer } from '../types'

export interface McpTool {
  name: string
  title?: string
  description?: string
  inputSchema?: JsonSchema
}

export interface Mcp {
  /** Opens the server's session once and keeps it; answers its tools. */
  mcpConnect(server: McpServer): Promise<McpTool[]>
  /** Opens a new session. */
  testMcp(server: McpServer): Promise<McpTool[]>
  /** Fails with the server's own message; a result with `isError` comes back unchanged. */
  callMcpTool(server: McpServer, name: string, args: Record<string, unknown>): Promise<Record<string, unknown>>
}
