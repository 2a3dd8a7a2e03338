import type { ChatMessage, ChatSendPayload, ListedTool } from '#src/agent/types'
import { cutText } from '#src/runtime/basics/text-rules'
import { clamp, numberOf } from '#src/runtime/basics/value-rules'

/** What the continuous runtime is told, as it goes over the wire. */
export interface RuntimeEvent {
  id: string
  source: string
  type: string
  timestamp: string
  payload: object | null
  payload_ref: string | null
  summary: string
  salience: number
  related_goal_ids: string[]
  deduplication_key: string
}

export type EventDraft = Partial<RuntimeEvent>

export const wireText = (text: string): string => cutText(text, 2000)

export const makeRuntimeEvent = (draft: EventDraft, now: number, newId: string): RuntimeEvent => {
  const type = draft.type || 'vemo.unknown'
  return {
    id: wireText(draft.id || newId),
    source: wireText(draft.source || 'vemo'),
    type: wireText(type),
    timestamp: wireText(draft.timestamp || new Date(now).toISOString()),
    payload: draft.payload ?? null,
    payload_ref: draft.payload_ref ? wireText(draft.payload_ref) : null,
    summary: wireText(draft.summary || draft.type || 'Vemo 事件'),
    salience: clamp(numberOf(draft.salience, 0.5), 0, 1),
    related_goal_ids: (draft.related_goal_ids ?? []).slice(0, 30).map(wireText),
    deduplication_key: wireText(draft.deduplication_key || draft.id || `${type}:${now}`),
  }
}

export const flushEvent = (now: number): EventDraft => ({
  type: 'vemo.runtime.flush',
  summary: 'Vemo 重新连接连续运行时',
  salience: 0.1,
  deduplication_key: `flush:${now}`,
})

export const networkEvent = (state: 'online' | 'offline', now: number): EventDraft => ({
  type: `system.network.${state}`,
  ...(state === 'online' ? { summary: 'Vemo 网络恢复', salience: 0.3 } : { summary: 'Vemo 网络离线', salience: 0.35 }),
  deduplication_key: `network-${state}:${now}`,
})

export const userMessageEvent = (message: ChatMessage, sent: ChatSendPayload, snapshot: object): EventDraft => {
  const { id, conversationId, characterId, content: text } = message
  const { mode = 'text', image, libraryImageId } = sent
  const wordless = image || libraryImageId ? '用户发送了一张图片' : '用户发来语音消息'
  return {
    type: mode === 'voice' ? 'user.voice' : image ? 'user.image' : 'user.message',
    payload: {
      conversation_id: conversationId,
      character_id: characterId,
      text,
      has_image: !!image,
      mode,
      ...snapshot,
    },
    summary: text ? `用户消息：${cutText(text, 180)}` : wordless,
    salience: 0.9,
    deduplication_key: `vemo-message:${id}`,
  }
}

export const toolResultEvent = (tool: ListedTool, ok: boolean, now: number): EventDraft => {
  const { serverId, originalName: name = tool.name } = tool
  const isMcp = tool.source === 'mcp'
  return {
    type: 'vemo.tool.result',
    payload: { name, ...(isMcp && { server_id: serverId }), ok },
    summary: `${isMcp ? 'MCP' : 'Vemo'} 工具 ${name} 已完成`,
    salience: 0.55,
    deduplication_key: `${isMcp ? `mcp:${serverId}` : 'tool'}:${name}:${now}`,
  }
}

export const toolErrorEvent = ({ name }: ListedTool, error: string, now: number): EventDraft => ({
  type: 'system.error',
  payload: { scope: 'tool', name, error: cutText(error, 400) },
  summary: `工具 ${name} 失败`,
  salience: 0.8,
  deduplication_key: `tool-error:${name}:${now}`,
})
