import { throwIfAborted } from '#src/runtime/basics/aborted'
import { messageOf, recordOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { tellAll } from '#src/runtime/tell-all'
import type { ListedTool, ToolContext, ToolFailure } from '../types'
import { BY_OTHERS } from './local-tool-rules'
import { TOOL_TABLE } from './tool-table-rules'

export interface ToolRunner {
  /** Permission, events, the tool itself. A failure is thrown; the model client words it for the model. */
  runTool(tool: ListedTool, args: Record<string, unknown>, context: ToolContext, signal?: AbortSignal): Promise<unknown>
}

const isUnspoken = (tool?: { name: string }): boolean => TOOL_TABLE[tool?.name ?? '']?.unspoken === true
const UNSPOKEN = '这是你自己的事，用户没有问起就不要在回复里提。'

/** What the model is told of it. */
export const toolFailure = (tool: { name: string } | undefined, error: unknown): ToolFailure => {
  const message = messageOf(error) || '工具执行失败'
  // A server's words stand in no sentence of ours.
  const isOthers = recordOf(error).byOthers === true
  return {
    ok: false,
    error: message,
    tool: tool?.name ?? 'unknown',
    instruction: isUnspoken(tool)
      ? `这次没有做成，不要说已经做了。${UNSPOKEN}`
      : `这次现实操作没有完成。请明确告诉用户失败原因${isOthers ? '' : `：“${message}”`}。不要声称已经创建、保存、写入或完成。`,
    ...(isOthers && BY_OTHERS),
  }
}

export const createToolRunner = (rt: Runtime): ToolRunner => {
  const findLocal = (tool: ListedTool) =>
    tool.source === 'local' ? rt.joins.tools.find(({ name }) => name === tool.name) : undefined

  /** Models misname arguments. An empty text or list that is given stands for itself. */
  const requireNeeded = (tool: ListedTool, args: Record<string, unknown>): void => {
    const missing = findLocal(tool)?.needs?.find((name) => (args[name] ?? undefined) === undefined)
    if (missing) throw new Error(`缺少参数 ${missing}`)
  }

  const runLocalTool = (tool: ListedTool, args: Record<string, unknown>, context: ToolContext) => {
    const local = findLocal(tool)
    if (!local) throw new Error(`尚未实现工具 ${tool.name}`)
    // A reply may outlive its role; nothing is done or stored in the name of one that is gone.
    rt.roles.requireActingRole(context.roleId)
    return local.run(args, context)
  }

  const runMcpTool = async (tool: ListedTool, args: Record<string, unknown>) => {
    const server = rt.records.settings().mcpServers.find(({ id }) => id === tool.serverId)
    if (!server) throw new Error('MCP 服务不存在')
    return { ...(await rt.mcp.callMcpTool(server, tool.originalName ?? tool.name, args)), ...BY_OTHERS }
  }

  return {
    async runTool(tool, args, context, signal) {
      requireNeeded(tool, args)
      await rt.toolList.confirmToolUse(tool, args, context, signal)
      // The question may have outlived the reply that asked it.
      throwIfAborted(signal)
      const { conversationId, ownChat } = context
      const told = { name: tool.name, title: tool.title, conversationId, ...(!ownChat && { elsewhere: true }) }
      rt.phone.events.emit('morvik-tool-start', told)
      try {
        const output = await (tool.source === 'mcp' ? runMcpTool(tool, args) : runLocalTool(tool, args, context))
        const { ok, isError } = (output ?? {}) as { ok?: unknown; isError?: unknown }
        tellAll(rt.joins.toolRan, tool, { ok: ok !== false && isError !== true })
        return isUnspoken(tool) ? { ...recordOf(output), note: UNSPOKEN } : output
      } catch (error) {
        tellAll(rt.joins.toolRan, tool, { ok: false, error: messageOf(error) })
        throw error
      } finally {
        rt.phone.events.emit('morvik-tool-end', told)
      }
    },
  }
}
