import { isRecord, listOf, recordOf } from '#src/runtime/basics/value-rules'
import type { JsonSchema } from '../types'

/** The name under which a model is offered a server's tool. */
export const mcpToolName = (serverId: string, toolName: string): string =>
  `mcp__${serverId}__${toolName}`.replace(/[^\w-]/g, '_').slice(0, 64)

/** A tool's input as every model service accepts it. */
export const normalizeToolSchema = (value: unknown, topLevel = true): JsonSchema => {
  const schema: JsonSchema = { ...recordOf(value) }
  const nested = (part: unknown) => normalizeToolSchema(part, false)
  if (!schema.type && (topLevel || schema.properties)) schema.type = 'object'
  if (schema.type === 'object') {
    const properties = Object.entries(recordOf(schema.properties))
    const names = new Set<unknown>(properties.map(([name]) => name))
    schema.properties = Object.fromEntries(properties.map(([name, property]) => [name, nested(property)]))
    schema.required = [...new Set(listOf(schema.required))].filter((name) => names.has(name))
  }
  if (schema.type === 'array' && schema.items) schema.items = nested(schema.items)
  for (const choice of ['oneOf', 'anyOf', 'allOf']) {
    const members = schema[choice]
    if (Array.isArray(members)) schema[choice] = members.map(nested)
  }
  return schema
}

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
