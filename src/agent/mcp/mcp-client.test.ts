import { afterEach, expect, test } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { type PracticeMcpServer, startMcpServer } from '#dev/services/mcp/server'
import type { McpServer } from '../types'
import { mcpToolName, parseMcpResponse } from './mcp-rules'

let peer: PracticeMcpServer
afterEach(() => peer.close())

const connectTo = async (options = {}) => {
  peer = await startMcpServer(options)
  const { rt, phone } = createTestRuntime({ answers: { http: fetch } })
  const server: McpServer = { id: 'srv_a', name: '算术', url: peer.url, token: '', enabled: true }
  return { mcp: rt.mcp, phone, server, add: (a: unknown) => rt.mcp.callMcpTool(server, 'add numbers', { a, b: 2 }) }
}

test.each([false, true])('lists and calls the tools of a server (plain JSON: %s)', async (plainJson) => {
  const { mcp, server, add } = await connectTo({ plainJson })
  expect(await mcp.mcpConnect(server)).toMatchObject([{ name: 'add numbers', title: '加法' }])
  expect(await add(1)).toEqual({ content: [{ type: 'text', text: '3' }] })
  expect(await add('x')).toMatchObject({ isError: true })
  await expect(mcp.callMcpTool(server, 'gone', {})).rejects.toThrow('Unknown tool: gone')
  expect(peer.messages.slice(0, 4)).toEqual(['initialize', 'notifications/initialized', 'tools/list', 'tools/call'])
  expect(peer.messages).toHaveLength(6)
  expect(await mcp.testMcp(server)).toHaveLength(1)
  expect(peer.messages).toHaveLength(9)
})

test('after a restart of the server one call fails, and the next one works', async () => {
  const { add } = await connectTo()
  await add(1)
  peer.forgetSessions()
  await expect(add(1)).rejects.toThrow('MCP 算术 返回 404')
  expect(await add(1)).toMatchObject({ content: [{ text: '3' }] })
})

test('a server that is not there is named', async () => {
  const { mcp, server } = await connectTo()
  const gone = { ...server, name: '', url: 'http://127.0.0.1:1/mcp' }
  await expect(mcp.testMcp(gone)).rejects.toThrow('连不上 MCP http://127.0.0.1:1/mcp')
})

test('a silent server holds up one turn, not every one, and answers again when it can', async () => {
  const { mcp, phone, server, add } = await connectTo()
  peer.silent = true
  const first = expect(mcp.mcpConnect(server)).rejects.toThrow('MCP 算术 超过 10 秒没有回应')
  await phone.advance(10_000)
  await first
  await expect(mcp.mcpConnect(server)).rejects.toThrow('没有回应')
  await phone.advance(60_000)
  peer.silent = false
  expect(await add(1)).toMatchObject({ content: [{ text: '3' }] })

  peer.silent = true
  const call = expect(add(1)).rejects.toThrow('没有回应')
  await phone.advance(120_000)
  await call
})

test('reads a reply among other messages, and names tools for models', () => {
  const events = 'event: message\ndata: {"method":"log"}\n\ndata: [DONE]\ndata: {"id":"1","result":{"a":1}}\n\n'
  expect(parseMcpResponse(events)).toMatchObject({ result: { a: 1 } })
  for (const body of ['', 'data: {"method":"log"}', '<html>']) {
    expect(() => parseMcpResponse(body)).toThrow('MCP 返回内容无法解析')
  }
  expect(mcpToolName('srv_abc', 'read file.all')).toBe('mcp__srv_abc__read_file_all')
  expect(mcpToolName('srv_abc', 'x'.repeat(80))).toHaveLength(64)
})
