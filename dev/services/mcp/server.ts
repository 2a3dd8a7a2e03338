/*
 * Runs an MCP server on the local machine with one tool that adds two numbers. An initialize
 * request opens a session with its own peer and transport, and later requests reach that transport
 * through the session id in their header. Every parsed message is logged first, even when the
 * server is told to stay silent. Callers steer it through the returned object, whose fields the
 * request handler reads afresh each time.
 */
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { Server } from '@modelcontextprotocol/sdk/server/index.js'
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js'
import { CallToolRequestSchema, isInitializeRequest, ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js'

export interface PracticeMcpServer {
  url: string
  /** The method of every message received, oldest first. */
  messages: string[]
  /** Takes requests and answers none while true. */
  silent: boolean
  /** What a restart does: open sessions are unknown from now on. */
  forgetSessions(): void
  close(): Promise<void>
}

const TOOLS = [
  {
    name: 'add numbers',
    title: '加法',
    description: 'Adds two numbers.',
    inputSchema: {
      type: 'object' as const,
      properties: { a: { type: 'number' }, b: { type: 'number' } },
      required: ['a', 'b'],
    },
  },
]

const createPeer = () => {
  const peer = new Server({ name: 'practice', version: '1.0.0' }, { capabilities: { tools: {} } })
  peer.setRequestHandler(ListToolsRequestSchema, () => ({ tools: TOOLS }))
  peer.setRequestHandler(CallToolRequestSchema, ({ params }) => {
    if (params.name !== TOOLS[0]?.name) throw new Error(`Unknown tool: ${params.name}`)
    const { a, b } = params.arguments ?? {}
    // A missing or non-numeric argument becomes NaN and is answered as a tool error, which the
    // client receives as a result; an unknown tool name throws instead.
    const sum = Number(a) + Number(b)
    return Number.isNaN(sum)
      ? { content: [{ type: 'text', text: 'Two numbers, please' }], isError: true }
      : { content: [{ type: 'text', text: String(sum) }] }
  })
  return peer
}

/** A server of the official MCP SDK over streamable HTTP. It answers in events, or in plain JSON. */
export const startMcpServer = async ({ port = 0, plainJson = false } = {}): Promise<PracticeMcpServer> => {
  const sessions = new Map<string, StreamableHTTPServerTransport>()

  const openSession = async () => {
    const transport = new StreamableHTTPServerTransport({
      enableJsonResponse: plainJson,
      sessionIdGenerator: randomUUID,
      // The id exists only once the transport has handled the initialize request, so the session
      // is stored from this callback and not when the transport is made.
      onsessioninitialized: (id) => {
        sessions.set(id, transport)
      },
    })
    await createPeer().connect(transport)
    return transport
  }

  const handle = async (request: IncomingMessage, response: ServerResponse) => {
    // This uses up the request stream, so the parsed message has to be handed to the transport
    // below.
    const message = (await json(request)) as { method: string }
    service.messages.push(message.method)
    // The response is left open, so the client waits until it gives up or the server closes.
    if (service.silent) return
    const session = request.headers['mcp-session-id']
    const transport = session
      ? sessions.get(String(session))
      : isInitializeRequest(message)
        ? await openSession()
        : undefined
    if (transport) await transport.handleRequest(request, response, message)
    else response.writeHead(session ? 404 : 400).end()
  }

  const server = createServer((request, response) => {
    // A body that is not JSON, or a failure in the transport, ends in a dropped connection without
    // a status.
    handle(request, response).catch(() => response.destroy())
  })
  server.listen(port, '127.0.0.1')
  // With port 0 the system picks a free port, which can be read only once the server is listening.
  await once(server, 'listening')

  const service: PracticeMcpServer = {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/mcp`,
    messages: [],
    silent: false,
    // Clients that still send an old session id now get 404, and must initialize again.
    forgetSessions: () => sessions.clear(),
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve())
        // Closing alone waits for open connections, and silent requests or event streams could
        // hold it up for good.
        server.closeAllConnections()
      }),
  }
  return service
}
