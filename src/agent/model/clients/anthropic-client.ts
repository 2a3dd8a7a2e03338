import { throwIfAborted } from '#src/runtime/basics/aborted'
import { isRecord, recordOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { toAnthropicMessage } from '../../history/wire-message-rules'
import { EMPTY_REPLY, type ModelReply, type TokenUsage } from '../../types'
import {
  type AnthropicReply,
  addAnthropicUsage,
  anthropicBody,
  anthropicHeaders,
  readAnthropicReply,
} from '../../wire/anthropic-rules'
import { endpoint } from '../../wire/openai-request-rules'
import { modelError, refusalError, serviceError, unreadable } from '../model-error-rules'
import { addRound, type SpokenText } from './continue-text'
import { endsAtLimit, postJson, sendAsTaken, sendWithRoom } from './model-http'
import { type ModelRequest, readingStyle } from './model-request'
import {
  owesWords,
  reportDeviceToolUnsupported,
  runToolCall,
  SAY_SOMETHING,
  TOO_MANY_ROUNDS,
  toolRoundLimit,
} from './tool-calls'

/** A call to Anthropic as far as it has come; after a failed request it can go on from here. */
export interface AnthropicCall extends ModelRequest, SpokenText {
  sent: object[]
  round: number
  thinking: string[]
  usage: TokenUsage
}

export const startAnthropicCall = (rt: Runtime, request: ModelRequest): AnthropicCall => {
  const { messages } = request
  const style = readingStyle(rt)
  return {
    ...request,
    sent: messages.map((message, at) => toAnthropicMessage(message, at === messages.length - 1, style)),
    round: 0,
    text: '',
    thinking: [],
    usage: { tin: 0, tout: 0, cacheRead: 0, cacheWrite: 0 },
  }
}

const sendRound = async (rt: Runtime, call: AnthropicCall): Promise<AnthropicReply> => {
  const request = {
    url: endpoint(call.provider, '/messages'),
    headers: anthropicHeaders(call.provider),
    body: anthropicBody(call),
    signal: call.signal,
  }
  const { ok, status, body } = await sendAsTaken(call.rewordings, request, (post) => postJson(rt, call.http, post))
  const error = ok ? serviceError(body) : refusalError(body)
  if (error) {
    const message = error.message || `Anthropic 返回 ${status}`
    reportDeviceToolUnsupported(rt, call, message)
    throw modelError(message, { status, code: error.code })
  }
  if (!Array.isArray(recordOf(body).content)) throw unreadable()
  call.usage = addAnthropicUsage(call.usage, body)
  return readAnthropicReply(body)
}

const runTools = async (rt: Runtime, call: AnthropicCall, { calls, content }: AnthropicReply): Promise<void> => {
  const results: object[] = []
  for (const { id, name, input } of calls) {
    const output = await runToolCall(rt, call, name, input)
    results.push({
      type: 'tool_result',
      tool_use_id: id,
      content: JSON.stringify(output),
      ...(isRecord(output) && output.error !== undefined && { is_error: true }),
    })
  }
  call.sent.push({ role: 'assistant', content }, { role: 'user', content: results })
}

export const anthropicChat = async (rt: Runtime, call: AnthropicCall): Promise<ModelReply> => {
  while (call.round < toolRoundLimit(rt)) {
    throwIfAborted(call.signal)
    const reply = await sendWithRoom(call.rewordings, () => sendRound(rt, call))
    call.round++
    if (call.provider.thinkingEnabled && reply.thinking) call.thinking.push(reply.thinking)
    if (reply.thought) call.thinking.push(reply.thought)
    addRound(call, reply.text)
    if (reply.calls.length) await runTools(rt, call, reply)
    else if (owesWords(rt, call)) call.sent.push({ role: 'user', content: SAY_SOMETHING })
    else {
      const thinking = call.thinking.join('\n').trim()
      if (thinking) call.onThinking?.(thinking, thinking)
      return {
        text: call.text.trim() ? call.text : EMPTY_REPLY,
        thinking,
        usage: call.usage,
        toolExecutions: call.executions,
        isCut: endsAtLimit(reply),
      }
    }
  }
  throw modelError(TOO_MANY_ROUNDS)
}
