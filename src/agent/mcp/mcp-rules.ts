import { parseJson } from '#src/runtime/basics/loose-json-rules'
import { cutText } from '#src/runtime/basics/text-rules'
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

/** The reply in a body that is JSON or a few events; what else the server says in them is passed over. */
export const parseMcpResponse = (body: string): Record<string, unknown> => {
  const events = body
    .split(/\r?\n/)
    .filter((line) => line.startsWith('data:'))
    .map((line) => line.slice(5))
  const reply = (events.length ? events : [body])
    .map((text) => parseJson(text))
    .find((message) => isRecord(message) && ('result' in message || 'error' in message))
  if (!reply) throw new Error('MCP 返回内容无法解析')
  return reply as Record<string, unknown>
}

/** Every later request of a turn carries the result again. */
const MOST_SIGNS = 20_000

/** A picture, a sound or another file says nothing as base64: its size stands in its place, its kind beside it. */
const withoutFile = (part: Record<string, unknown>): Record<string, unknown> => {
  const place = part.type === 'image' || part.type === 'audio' ? 'data' : 'uri' in part ? 'blob' : ''
  const data = part[place]
  if (typeof data !== 'string') return part
  return { ...part, [place]: `（${Math.ceil((data.length * 3) / 4096)} KB，你看不到内容）` }
}

/** A tool's result as a model can read it. What is too long ends where the room does. */
export const readableResult = (result: Record<string, unknown>): Record<string, unknown> => {
  let room = MOST_SIGNS
  const shorten = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.flatMap((item) => (room > 0 ? [shorten(item)] : []))
    if (isRecord(value)) return shortenFields(value)
    const kept = typeof value === 'string' ? cutText(value, room) : value
    room -= String(value).length + 1
    return kept
  }
  const shortenFields = (record: Record<string, unknown>): Record<string, unknown> => {
    const kept: Record<string, unknown> = {}
    for (const [name, value] of Object.entries(withoutFile(record))) {
      if (room <= 0) break
      room -= name.length
      kept[name] = shorten(value)
    }
    return kept
  }
  const { isError, ...told } = result
  const readable = shortenFields(told)
  return { ...readable, ...(isError !== undefined && { isError }), ...(room <= 0 && { cut: '太长，后面的略去了' }) }
}
