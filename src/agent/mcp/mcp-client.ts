import { listOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { within } from '#src/runtime/basics/within'
import type { Runtime } from '#src/runtime/runtime'
import type { JsonSchema, McpServer } from '../types'
import { parseMcpResponse, readableResult } from './mcp-rules'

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
  /** The result as a model can read it, also one with `isError`. Fails with the server's own message, marked `byOthers`. */
  callMcpTool(server: McpServer, name: string, args: Record<string, unknown>): Promise<Record<string, unknown>>
}

interface McpSession {
  /** Empty for servers that keep no sessions. */
  sessionId: string
  tools: McpTool[]
}

interface McpRequest {
  method: string
  params: object
  limitMs: number
  /** For an error without words. */
  failure: string
}

const PROTOCOL = '2025-06-18'
const CONNECT_LIMIT_MS = 10_000
const TOOL_LIMIT_MS = 120_000
const REST_MS = 60_000

export const createMcp = (rt: Runtime): Mcp => {
  const mcpSessions = new Map<string, Promise<McpSession>>()

  const nameOf = ({ name, url }: McpServer) => name || url

  const exchange = async (server: McpServer, session: McpSession, message: object) => {
    const request = rt.phone.fetch(server.url, {
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        Accept: 'application/json, text/event-stream',
        'MCP-Protocol-Version': PROTOCOL,
        ...(session.sessionId && { 'Mcp-Session-Id': session.sessionId }),
        ...(server.token && { Authorization: `Bearer ${server.token}` }),
      },
      body: JSON.stringify({ jsonrpc: '2.0', ...message }),
    })
    const response = await request.catch((error) => {
      throw new Error(`连不上 MCP ${nameOf(server)}：${error.message}`)
    })
    if (!response.ok) {
      // A server that was started anew no longer knows the session.
      const forgotten = [400, 404].includes(response.status)
      if (forgotten) mcpSessions.delete(server.id)
      throw Object.assign(new Error(`MCP ${nameOf(server)} 返回 ${response.status}`), { forgotten })
    }
    session.sessionId = response.headers.get('Mcp-Session-Id') ?? session.sessionId
    return response.status === 202 ? null : parseMcpResponse(await response.text())
  }

  /** Null when the server only takes note of the message. */
  const mcpPost = async (server: McpServer, session: McpSession, message: object, limitMs: number) => {
    const reply = await within(rt.phone.clock, limitMs, exchange(server, session, message))
    if (reply !== 'late') return reply
    throw Object.assign(new Error(`MCP ${nameOf(server)} 超过 ${limitMs / 1000} 秒没有回应`), { late: true })
  }

  const request = async (server: McpServer, session: McpSession, { method, params, limitMs, failure }: McpRequest) => {
    const reply = await mcpPost(server, session, { id: rt.newId(), method, params }, limitMs)
    if (reply?.error) {
      const message = textOf(recordOf(reply.error).message) || failure
      throw Object.assign(new Error(message), { byOthers: true })
    }
    return recordOf(reply?.result)
  }

  const openSession = async (server: McpServer): Promise<McpSession> => {
    const session: McpSession = { sessionId: '', tools: [] }
    await request(server, session, {
      method: 'initialize',
      params: { protocolVersion: PROTOCOL, capabilities: {}, clientInfo: { name: 'vemo', version: '0.1.0' } },
      limitMs: CONNECT_LIMIT_MS,
      failure: 'MCP 初始化失败',
    })
    await mcpPost(server, session, { method: 'notifications/initialized' }, CONNECT_LIMIT_MS)
    const { tools } = await request(server, session, {
      method: 'tools/list',
      params: {},
      limitMs: CONNECT_LIMIT_MS,
      failure: 'MCP 工具读取失败',
    })
    session.tools = listOf(tools)
    return session
  }

  const connect = (server: McpServer): Promise<McpSession> => {
    const open = mcpSessions.get(server.id)
    if (open) return open
    const session = openSession(server)
    mcpSessions.set(server.id, session)
    session.catch(({ late }) => {
      const forget = () => {
        if (mcpSessions.get(server.id) === session) mcpSessions.delete(server.id)
      }
      // Every chat turn asks for the tools of every server; one that is silent must not hold them all up.
      if (late) rt.phone.clock.after(REST_MS, forget)
      else forget()
    })
    return session
  }

  const mcp: Mcp = {
    mcpConnect: async (server) => (await connect(server)).tools,
    async testMcp(server) {
      mcpSessions.delete(server.id)
      return [...(await mcp.mcpConnect(server))]
    },
    async callMcpTool(server, name, args) {
      const call = async () =>
        request(server, await connect(server), {
          method: 'tools/call',
          params: { name, arguments: args },
          limitMs: TOOL_LIMIT_MS,
          failure: 'MCP 工具执行失败',
        })
      const known = mcpSessions.has(server.id)
      const result = await call().catch((error) => {
        if (known && error.forgotten) return call()
        throw error
      })
      return readableResult(result)
    },
  }
  return mcp
}
