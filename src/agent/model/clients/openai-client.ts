import type { Runtime } from '#src/runtime/runtime'
import { systemMessage, toOpenAiMessage } from '../../history/wire-message-rules'
import { type ChatStreamCallbacks, EMPTY_REPLY, type ModelReply } from '../../types'
import type { RoundReply } from '../../wire/openai-reply-rules'
import { estimatedUsage } from '../../wire/usage-rules'
import { findActionClaim, unexecutedClaimNudge } from '../action-claim-rules'
import { modelError } from '../model-error-rules'
import { saysPass } from '../silence-rules'
import { sendWithRoom, throwIfAborted } from './model-http'
import { type ModelRequest, readingStyle } from './model-request'
import { addRound, type OpenAiCall, type SendRound, streamedRound, wholeRound } from './openai-round'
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
    claim: null,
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
  if (rt.phone.platform !== 'android' || call.actedBefore || call.executions.length || call.claim?.stands) return false
  return findActionClaim(text) !== undefined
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
    const thought = call.thinking
    keepThinking(call, reply)
    if (rt.phone.platform === 'ios') checkFinishReason(reply)
    if (reply.calls.length) {
      await runTools(rt, call, reply)
    } else if (call.claim && saysPass(reply.text)) {
      // Without a word it has not said so. What it thought was about the reminder.
      call.claim.stands = reply.text.trim() !== ''
      call.thinking = thought
      return call.claim.text
    } else if (call.tools.length && !call.claim && claimsTooMuch(rt, call, reply.text)) {
      call.claim = { text: reply.text, stands: false }
      call.sent.push({ role: 'user', content: unexecutedClaimNudge(reply.text) })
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

/** What is said beside a tool call stays said. */
const roundThatSpeaks: SendRound = async (rt, call) => {
  const reply = await wholeRound(rt, call)
  if (reply?.calls.length) call.text = addRound(call.text, reply.text)
  return reply
}

/** Whole replies. A call whose streaming failed can go on here; what it has said already stays. */
export const openAiChat = async (rt: Runtime, call: OpenAiCall): Promise<ModelReply> => {
  const text = await runRounds(rt, call, roundThatSpeaks, false)
  return modelReply(rt, call, addRound(call.text, text))
}

export const streamOpenAiChat = async (
  rt: Runtime,
  call: OpenAiCall,
  callbacks: ChatStreamCallbacks,
): Promise<ModelReply> => {
  await runRounds(rt, call, streamedRound(callbacks), true)
  return modelReply(rt, call, call.text)
}
