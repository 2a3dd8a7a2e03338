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
  const theirs = { message: expect.stringContaining('Unknown tool: gone'), byOthers: true }
  await expect(mcp.callMcpTool(server, 'gone', {})).rejects.toMatchObject(theirs)
  expect(peer.messages.slice(0, 4)).toEqual(['initialize', 'notifications/initialized', 'tools/list', 'tools/call'])
  expect(peer.messages).toHaveLength(6)
  expect(await mcp.testMcp(server)).toHaveLength(1)
  expect(peer.messages).toHaveLength(9)
})

test('a server that was started anew is greeted again within the call', async () => {
  const { add } = await connectTo()
  await add(1)
  peer.forgetSessions()
  expect(await add(1)).toMatchObject({ content: [{ text: '3' }] })
})

test('of files a model is told the kind and size, and long results are cut', async () => {
  const { mcp, phone, server } = await connectTo()
  const data = 'A'.repeat(2_200_000)
  const read = (result: object) => {
    phone.answers.http = async () => Response.json({ result })
    return mcp.callMcpTool(server, 'screenshot', {})
  }
  const picture = { type: 'image', mimeType: 'image/png' }
  const film = { uri: 'file:///a.mp4', mimeType: 'video/mp4' }
  const content = [
    { ...picture, data },
    { type: 'resource', resource: { ...film, blob: data } },
    { type: 'text', text: '拍好了' },
  ]
  const size = '（1612 KB，你看不到内容）'
  expect(await read({ content })).toEqual({
    content: [{ ...picture, data: size }, { type: 'resource', resource: { ...film, blob: size } }, content[2]],
  })
  const texts = Array.from({ length: 30 }, () => ({ type: 'text', text: '字'.repeat(3000) }))
  for (const long of [{ content: texts }, { structuredContent: { rows: Array(100_000).fill(1) } }]) {
    const cut = await read({ ...long, isError: true })
    expect(cut).toMatchObject({ isError: true, cut: expect.any(String) })
    expect(JSON.stringify(cut).length).toBeLessThan(25_000)
  }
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
