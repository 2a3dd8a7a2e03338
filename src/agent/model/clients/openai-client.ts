import type { Runtime } from '#src/runtime/runtime'
import { systemMessage, toOpenAiMessage } from '../../history/wire-message-rules'
import { type ChatStreamCallbacks, EMPTY_REPLY, type ModelReply } from '../../types'
import type { RoundReply } from '../../wire/openai-reply-rules'
import { estimatedUsage } from '../../wire/usage-rules'
import { findActionClaim, unexecutedClaimNudge } from '../action-claim-rules'
import { modelError } from '../model-error-rules'
import { sendWithRoom, throwIfAborted } from './model-http'
import { type ModelRequest, readingStyle } from './model-request'
import { continueText, type OpenAiCall, type SendRound, streamedRound, wholeRound } from './openai-round'
import { runToolCall, TOO_MANY_ROUNDS, toolRoundLimit } from './tool-calls'

export const startOpenAiCall = (rt: Runtime, request: ModelRequest): OpenAiCall => {
  const { system, messages, provider } = request
  const style = readingStyle(rt)
  return {
    ...request,
    sent: [
      systemMessage(system, provider.type === 'openrouter'),
      ...messages.map((message, at) => toOpenAiMessage(message, at === messages.length - 1, style)),
    ],
    round: 0,
    text: '',
    thinking: '',
    usage: null,
    nudged: false,
  }
}

const checkFinishReason = ({ finishReason, calls }: RoundReply): void => {
  if (finishReason !== 'length') return
  throw modelError(
    calls.length
      ? '模型输出达到长度上限，工具参数可能不完整；本轮工具尚未执行，请重试。'
      : '模型输出达到长度上限，回复未完成，请重试。',
  )
}

const keepThinking = (call: OpenAiCall, { reasoning, thought }: RoundReply): void => {
  if (call.provider.thinkingEnabled) call.thinking += reasoning
  if (call.thinking && thought) call.thinking += '\n'
  call.thinking += thought
}

const runTools = async (rt: Runtime, call: OpenAiCall, reply: RoundReply): Promise<void> => {
  call.sent.push(reply.message)
  for (const { id, function: wanted } of reply.calls) {
    const output = await runToolCall(rt, call, wanted.name, wanted.arguments)
    call.sent.push({ role: 'tool', tool_call_id: id, content: JSON.stringify(output) })
  }
}

/** A finished action is claimed, though no tool has run. Only Android's roles are held to that. */
const claimsTooMuch = (rt: Runtime, call: OpenAiCall, text: string): boolean => {
  if (rt.phone.platform !== 'android' || call.actedBefore || call.executions.length) return false
  const said = call.messages.filter(({ role, event }) => role === 'user' && !event).pop()
  return findActionClaim(text, said?.content, said === call.messages.at(-1)) !== null
}

/** Goes on round by round until the model calls no more tools; answers the text of the last round. */
const runRounds = async (
  rt: Runtime,
  call: OpenAiCall,
  sendRound: SendRound,
  repeatEmpty: boolean,
): Promise<string> => {
  while (call.round < toolRoundLimit(rt)) {
    throwIfAborted(call.signal)
    const reply = await sendWithRoom(call.rewordings, () => sendRound(rt, call))
    const round = call.round++
    if (!reply) continue
    keepThinking(call, reply)
    if (rt.phone.platform === 'ios') checkFinishReason(reply)
    if (reply.calls.length) {
      await runTools(rt, call, reply)
    } else if (call.tools.length && !call.nudged && claimsTooMuch(rt, call, reply.text)) {
      call.nudged = true
      call.sent.push({ role: 'user', content: unexecutedClaimNudge })
    } else if ((reply.text + call.text).trim() || round > 0 || !repeatEmpty) {
      return reply.text
    }
  }
  throw modelError(TOO_MANY_ROUNDS)
}

const modelReply = (rt: Runtime, call: OpenAiCall, text: string): ModelReply => ({
  text: text.trim() ? text : EMPTY_REPLY,
  thinking: call.thinking.trim(),
  usage: call.usage ?? estimatedUsage(call.sent, text),
  toolExecutions: call.executions,
  ...(claimsTooMuch(rt, call, text) && { unexecuted: true }),
})

/** Whole replies. A call whose streaming failed can go on here; what it has said already stays. */
export const openAiChat = async (rt: Runtime, call: OpenAiCall): Promise<ModelReply> => {
  const text = await runRounds(rt, call, wholeRound, false)
  if (!call.text) return modelReply(rt, call, text)
  const said = continueText(rt, call)
  said.show(text)
  said.settle()
  return modelReply(rt, call, call.text)
}

export const streamOpenAiChat = async (
  rt: Runtime,
  call: OpenAiCall,
  callbacks: ChatStreamCallbacks,
): Promise<ModelReply> => {
  await runRounds(rt, call, streamedRound(callbacks), true)
  return modelReply(rt, call, call.text)
}
