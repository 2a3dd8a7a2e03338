import { isRecord } from '../../runtime/basics/value-rules'

/** The name under which a model is offered a server's tool. */
export const mcpToolName = (serverId: string, toolName: string): string =>
  `mcp__${serverId}__${toolName}`.replace(/[^\w-]/g, '_').slice(0, 64)

const readJson = (text: string): unknown => {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/** The reply in a body that is JSON or a few events; what else the server says in them is passed over. */
export const parseMcpResponse = (body: string): Record<string, unknown> => {
  const events = body
    .split(/\r?\n/)
    .filter((line) => line.startsWith('data:'))
    .map((line) => line.slice(5))
  const reply = (events.length ? events : [body])
    .map(readJson)
    .find((message) => isRecord(message) && ('result' in message || 'error' in message))
  if (!reply) throw new Error('MCP 返回内容无法解析')
  return reply as Record<string, unknown>
}
