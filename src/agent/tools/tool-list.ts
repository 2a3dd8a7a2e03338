import { deepClone } from '#src/runtime/basics/clone-rules'
import { MINUTE_MS } from '#src/runtime/basics/date-rules'
import { within } from '#src/runtime/basics/within'
import type { Runtime } from '#src/runtime/runtime'
import { estimateContextTokens } from '../history/token-rules'
import { mcpToolName, normalizeToolSchema } from '../mcp/mcp-rules'
import type { CallMessage, ListedTool, McpServer, ToolContext, ToolDefinition, ToolPermission } from '../types'
import { CORE_TOOL_NAMES } from './core-tool-rules'
import { type LocalTool, REFUSED, type ToolInput, type ToolQuestion } from './local-tool-rules'
import { mcpQuestion, toolQuestion } from './tool-question-rules'
import { demandedTool, selectTools } from './turn-choice-rules'

export interface ToolList {
  /** The built-in tools that the role may use now. */
  listLocalTools(context: ToolContext): ListedTool[]
  /** Those, and the tools of the user's MCP servers. */
  listAllTools(context: ToolContext): Promise<ListedTool[]>
  /** The same without asking the servers again. */
  listKnownTools(context: ToolContext): ListedTool[]
  /** The core tools, offered or not. */
  listBuiltinTools(): ToolDefinition[]
  /** Returns when the call may run; fails with the sentence for the model when it may not. */
  confirmToolUse(tool: ListedTool, input: ToolInput, context: ToolContext, signal?: AbortSignal): Promise<void>
  /** The tools one turn offers, by name. */
  toolNamesForTurn(messages: CallMessage[], context: ToolContext): Promise<string[]>
  /** Those of them that matter now, for a model that has no room for more. The first ones matter most. */
  neededToolNames(messages: CallMessage[], context: ToolContext): string[]
  /** What the definitions of these tools cost in a request. */
  tokensOf(names: string[]): number
  /** The name of the tool that the user's last words plainly ask for; empty for none. */
  forcedToolChoice(messages: CallMessage[], tools: ListedTool[]): string
}

/** A server that takes longer costs its tools in this turn, not the turn. */
const SERVER_LIMIT_MS = 15_000
/** After that long without a reply a chat's tools are chosen anew. */
const REST_MS = 10 * MINUTE_MS

const definitionOf = ({ name, title, description, inputSchema }: LocalTool): ToolDefinition => ({
  name,
  title,
  description,
  inputSchema,
})

/** Services refuse a request that holds one tool name twice. */
const withoutClashes = (tools: ListedTool[]): ListedTool[] => {
  const taken = new Set<string>()
  return tools.map((tool) => {
    let { name } = tool
    for (let count = 2; taken.has(name); count += 1) name = `${tool.name.slice(0, 60)}_${count}`
    taken.add(name)
    return { ...tool, name }
  })
}

export const createToolList = (rt: Runtime): ToolList => {
  let lastMcpTools: ListedTool[] = []

  const findLocal = (name: string) => rt.joins.tools.find((tool) => tool.name === name)

  const permissionOf = (name: string): ToolPermission => {
    const stored = rt.records.settings().tools[name] ?? 'ask'
    return findLocal(name)?.permission?.(stored) ?? stored
  }

  const usualQuestion = (tool: ListedTool, input: ToolInput, { roleId }: ToolContext): ToolQuestion => {
    const roleName = rt.roles.profileName(roleId)
    if (tool.source === 'local') return { text: toolQuestion(roleName, tool, input), refusal: REFUSED }
    const server = rt.records.settings().mcpServers.find(({ id }) => id === tool.serverId)
    return { text: mcpQuestion(roleName, tool, input, server?.name || server?.url || 'MCP'), refusal: REFUSED }
  }

  /** By the reply, which has one context for all its calls. */
  const answers = new WeakMap<ToolContext, Map<string, Promise<boolean>>>()

  const ask = (text: string, context: ToolContext, signal?: AbortSignal): Promise<boolean> => {
    const answer = rt.phone.dialogs.confirm(text, signal)
    void rt.notifications.tellOfQuestion(context, answer)
    return answer
  }

  const agrees = ({ text, forReply }: ToolQuestion, context: ToolContext, signal?: AbortSignal): Promise<boolean> => {
    if (!forReply) return ask(text, context, signal)
    const given = answers.get(context) ?? new Map<string, Promise<boolean>>()
    answers.set(context, given)
    const answer = given.get(text) ?? ask(text, context, signal)
    given.set(text, answer)
    return answer
  }

  const localTools = (context: ToolContext): LocalTool[] =>
    rt.joins.tools.filter(
      (tool) =>
        (tool.listedWhenDenied || permissionOf(tool.name) !== 'deny') && (!tool.offered || tool.offered(context)),
    )

  const listLocalTools = (context: ToolContext): ListedTool[] =>
    localTools(context).map((tool) => ({ ...definitionOf(tool), ...tool.textsFor?.(context), source: 'local' }))

  const toolsOfServer = async (server: McpServer): Promise<ListedTool[]> => {
    try {
      const tools = await within(rt.phone.clock, SERVER_LIMIT_MS, rt.mcp.mcpConnect(server))
      if (tools === 'late') throw new Error(`MCP ${server.name || server.url} 连接超时`)
      return tools.map(({ name, title, description, inputSchema }) => ({
        name: mcpToolName(server.id, name),
        originalName: name,
        title: title || name,
        description: description || `来自 ${server.name || server.url} 的工具`,
        inputSchema: normalizeToolSchema(inputSchema),
        source: 'mcp',
        serverId: server.id,
      }))
    } catch (error) {
      console.warn('[MCP]', error)
      return []
    }
  }

  /** What each chat was offered since it last rested: services read a request that begins like the last one for less. */
  const offeredInChat = new Map<string, Set<string>>()

  const keepOffered = (chosen: LocalTool[], listed: LocalTool[], { conversationId }: ToolContext): LocalTool[] => {
    const repliedAt = rt.conversations.findConversation(conversationId)?.updatedAt ?? 0
    if (rt.phone.clock.now() - repliedAt >= REST_MS) offeredInChat.delete(conversationId)
    const names = new Set([...(offeredInChat.get(conversationId) ?? []), ...chosen.map(({ name }) => name)])
    offeredInChat.set(conversationId, names)
    return listed.filter(({ name }) => names.has(name))
  }

  const listMcpTools = async (): Promise<ListedTool[]> => {
    const servers = rt.records.settings().mcpServers.filter(({ enabled, url }) => enabled && url)
    const tools: ListedTool[] = []
    for (const server of servers) tools.push(...(await toolsOfServer(server)))
    lastMcpTools = withoutClashes(tools)
    return lastMcpTools
  }

  return {
    listLocalTools,
    listAllTools: async (context) => [...listLocalTools(context), ...(await listMcpTools())],
    listKnownTools: (context) => [...listLocalTools(context), ...lastMcpTools],
    listBuiltinTools: () => deepClone(rt.joins.tools.filter(({ name }) => CORE_TOOL_NAMES.has(name)).map(definitionOf)),

    async confirmToolUse(tool, input, context, signal) {
      const { name, title, source } = tool
      const permission = source === 'mcp' ? 'ask' : permissionOf(name)
      if (permission === 'deny') throw new Error(`工具「${title || name}」未获授权`)
      const own = findLocal(name)?.question?.(input, context)
      if (permission === 'allow' && !own) return
      const question = own ?? usualQuestion(tool, input, context)
      if (!(await agrees(question, context, signal))) throw new Error(question.refusal)
    },

    async toolNamesForTurn(messages, context) {
      for (const prepare of rt.joins.beforeTurn) await prepare()
      const listed = localTools(context)
      const offered =
        rt.phone.platform === 'android' ? listed : keepOffered(selectTools(messages, listed, context), listed, context)
      return [...offered, ...(await listMcpTools())].map(({ name }) => name)
    },

    neededToolNames(messages, context) {
      const chosen = selectTools(messages, localTools(context), context)
      const matters = ({ name, inTurn }: LocalTool) => inTurn !== 'always' || name === 'memory_save'
      const others = chosen.filter((tool) => !matters(tool))
      return [...chosen.filter(matters), ...lastMcpTools, ...others].map(({ name }) => name)
    },

    tokensOf(names) {
      const offered = [...rt.joins.tools, ...lastMcpTools].filter(({ name }) => names.includes(name))
      const definitions = offered.map(({ name, description, inputSchema }) => ({ name, description, inputSchema }))
      return estimateContextTokens(JSON.stringify(definitions))
    },

    forcedToolChoice(messages, tools) {
      const wanted = demandedTool(messages, rt.joins.tools)
      return tools.find(({ name }) => name === wanted?.name)?.name ?? ''
    },
  }
}
