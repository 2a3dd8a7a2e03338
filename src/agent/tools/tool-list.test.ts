import { expect, test, vi } from 'vitest'
import { createTestRuntime } from '#dev/phone/apps/test-runtime'
import { framedFile } from '#src/chat/text/file-text-rules'
import type { PlatformName } from '#src/platform/types'
import { normalizeToolSchema } from '../mcp/mcp-rules'
import type { CallMessage, ListedTool, McpServer, ToolContext } from '../types'
import type { LocalTool } from './local-tool-rules'
import { toolFailure } from './tool-runner'
import type { ToolName } from './tool-table-rules'

const context: ToolContext = { roleId: 'lin', conversationId: 'c1', ownChat: true }
const tool = (name: string, more: Partial<LocalTool> = {}): LocalTool => ({
  name: name as ToolName,
  title: `标题${name}`,
  description: '说明',
  inputSchema: {},
  run: async () => ({ ok: true }),
  ...more,
})

const openList = (tools: LocalTool[], platform: PlatformName = 'web') => {
  const { rt, phone } = createTestRuntime({ platform })
  rt.joins.tools = tools
  return { rt, phone, stored: rt.records.settings().tools }
}

const says = (...texts: string[]): CallMessage[] =>
  texts.flatMap((content) => [
    { role: 'user', content },
    { role: 'assistant', content: '天气 标题named' },
  ])

test('a role is offered what its permission and its feature allow', () => {
  const { rt, stored } = openList([
    tool('memory_save'),
    tool('hers', { offered: ({ roleId }) => roleId === 'su' }),
    tool('denied'),
    tool('switched', { listedWhenDenied: true }),
    tool('free', { permission: () => 'allow' }),
  ])
  for (const name of ['denied', 'switched', 'free']) stored[name] = 'deny'
  expect(rt.toolList.listLocalTools(context).map(({ name }) => name)).toEqual(['memory_save', 'switched', 'free'])
  expect(rt.toolList.listBuiltinTools()).toEqual([
    { name: 'memory_save', title: '标题memory_save', description: '说明', inputSchema: {} },
  ])
})

test('a turn offers what its words are about; on Android everything', async () => {
  const tools = [
    tool('core', { inTurn: 'always' }),
    tool('weather', { inTurn: /天气/ }),
    tool('named'),
    tool('card', { inTurn: (_words, messages) => messages.some(({ image }) => image) }),
  ]
  const cases: [CallMessage[], string[]][] = [
    [says('你好'), ['core']],
    [says('天气怎么样', '嗯', '你好'), ['core']],
    [says('天气怎么样', '你好'), ['core', 'weather']],
    [says(`天气怎么样\n${framedFile('named.txt', '雨'.repeat(1200))}`), ['core', 'weather']],
    [says('用一下 NAMED'), ['core', 'named']],
    [says('标题named呢'), ['core', 'named']],
    [[{ role: 'user', content: '看', image: 'a.jpg' }], ['core', 'card']],
  ]
  for (const [messages, names] of cases) {
    expect(await openList(tools).rt.toolList.toolNamesForTurn(messages, context)).toEqual(names)
  }
  const onAndroid = openList(tools, 'android').rt.toolList
  expect(await onAndroid.toolNamesForTurn(says('你好'), context)).toHaveLength(4)
})

test('the user is asked once for each call, in the words of the tool', async () => {
  const question = () => ({ text: '让我看看吗？', refusal: '用户拒绝了本次查看申请' })
  const { rt, phone, stored } = openList([
    tool('asks'),
    tool('allowed'),
    tool('denied'),
    tool('free', { permission: () => 'allow' }),
    tool('curious', { question }),
  ])
  Object.assign(stored, { allowed: 'allow', denied: 'deny', free: 'deny', curious: 'allow' })
  const use = async (name: string, source: 'local' | 'mcp' = 'local') => {
    const listed = { ...tool(name), source }
    const outcome = await rt.toolList.confirmToolUse(listed, {}, context).catch((error) => error.message)
    return [outcome, ...phone.dialogTexts.splice(0)]
  }
  expect(await use('asks')).toEqual([undefined, '允许「未命名」使用「标题asks」吗？'])
  expect(await use('allowed')).toEqual([undefined])
  expect(await use('free')).toEqual([undefined])
  expect(await use('denied')).toEqual(['工具「标题denied」未获授权'])
  expect(await use('allowed', 'mcp')).toHaveLength(2)
  phone.answers.confirm = () => false
  expect(await use('asks')).toEqual(['用户拒绝了本次工具调用', '允许「未命名」使用「标题asks」吗？'])
  expect(await use('curious')).toEqual(['用户拒绝了本次查看申请', '让我看看吗？'])
  const theirs: ListedTool = { ...tool('asks'), source: 'mcp' }
  const refusal = await rt.toolList.confirmToolUse(theirs, {}, context).catch((error) => error)
  expect(toolFailure(theirs, refusal), 'no stranger said no').not.toHaveProperty('note')
})

test('an MCP server adds its tools to every turn, under names that no other tool has', async () => {
  const { rt, phone } = openList([])
  const server = (id: string, more: Partial<McpServer> = {}): McpServer => ({
    id,
    name: '算术',
    url: 'http://mcp',
    token: '',
    enabled: true,
    ...more,
  })
  rt.records.settings().mcpServers = [
    server('a'),
    server('b', { enabled: false }),
    server('broken'),
    server('silent'),
    server('c', { name: '' }),
  ]
  rt.mcp.mcpConnect = async ({ id }) => {
    if (id === 'broken') throw new Error('坏了')
    return id === 'silent'
      ? new Promise(() => {})
      : [{ name: '加' }, { name: '减', title: '减法', description: '相减' }]
  }
  const warned = vi.spyOn(console, 'warn').mockReturnValue()
  const listing = rt.toolList.listAllTools(context)
  await phone.advance(15_000)
  expect(await listing).toMatchObject([
    { name: 'mcp__a___', title: '加', originalName: '加', description: '来自 算术 的工具', serverId: 'a' },
    { name: 'mcp__a____2', title: '减法', originalName: '减', description: '相减' },
    { name: 'mcp__c___', description: '来自 http://mcp 的工具' },
    { name: 'mcp__c____2' },
  ])
  expect(warned).toHaveBeenCalledTimes(2)
  warned.mockRestore()
  rt.records.settings().mcpServers.splice(1, 3)
  expect(await rt.toolList.toolNamesForTurn(says('你好'), context)).toHaveLength(4)
})

test('a schema from elsewhere becomes one that every service accepts', () => {
  const given = {
    properties: {
      list: { type: 'array', items: { properties: { a: 1 } } },
      any: { anyOf: [{ type: 'string' }, null] },
    },
    required: ['list', 'list', 'gone', 5],
    additionalProperties: false,
  }
  const before = structuredClone(given)
  expect(normalizeToolSchema(given)).toEqual({
    type: 'object',
    properties: {
      list: { type: 'array', items: { type: 'object', properties: { a: {} }, required: [] } },
      any: { anyOf: [{ type: 'string' }, {}] },
    },
    required: ['list'],
    additionalProperties: false,
  })
  expect(given).toEqual(before)
  for (const nothing of [null, 'x', []]) {
    expect(normalizeToolSchema(nothing)).toEqual({ type: 'object', properties: {}, required: [] })
  }
})
