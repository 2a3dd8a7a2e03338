import { stripDesireTags } from '#src/relations/desire/desire-tag-rules'
import { throwIfAborted } from '#src/runtime/basics/aborted'
import type { Runtime } from '#src/runtime/runtime'
import { systemMessage, toOpenAiMessage } from '../../history/wire-message-rules'
import { recentUserText } from '../../tools/turn-choice-rules'
import { EMPTY_REPLY, type ModelReply } from '../../types'
import type { RoundReply } from '../../wire/openai-reply-rules'
import { estimatedUsage } from '../../wire/usage-rules'
import { answersPass, findActionClaim, promisesCall, unexecutedClaimNudge } from '../action-claim-rules'
import { modelError } from '../model-error-rules'
import { endsAtLimit, sendWithRoom } from './model-http'
import { type ModelRequest, readingStyle } from './model-request'
import { type OpenAiCall, type SendRound, streamedRound, wholeRound } from './openai-round'
import { owesWords, runToolCall, SAY_SOMETHING, TOO_MANY_ROUNDS, toolRoundLimit } from './tool-calls'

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
  // Nobody but the model has seen what it thinks about then.
  if (call.reminded) return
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

/** Goes on round by round until the model calls no more tools; answers the text of the last round. */
const runRounds = async (
  rt: Runtime,
  call: OpenAiCall,
  sendRound: SendRound,
  { repeatEmpty = false } = {},
): Promise<string> => {
  while (call.round < toolRoundLimit(rt)) {
    throwIfAborted(call.signal)
    const reply = await sendWithRoom(call.rewordings, () => sendRound(rt, call))
    const round = call.round++
    if (!reply) continue
    keepThinking(call, reply)
    if (!call.reminded) call.isCut = endsAtLimit(reply)
    if (rt.phone.platform === 'ios') checkFinishReason(reply)
    const last = call.sent[call.sent.length - 1]
    if (reply.calls.length) await runTools(rt, call, reply)
    // Mistral takes no other message behind a tool's result.
    else if (last?.role === 'tool' && owesWords(rt, call)) last.content += `\n${SAY_SOMETHING}`
    else if ((reply.text + call.text).trim() || round > 0 || !repeatEmpty) return reply.text
  }
  throw modelError(TOO_MANY_ROUNDS)
}

/** What to ask the model when no tool has run, though it says that something was done, or that it will call the user. */
const doubtOf = ({ checksClaims, executions, text, tools, messages }: OpenAiCall): string | undefined => {
  if (!checksClaims || executions.length) return undefined
  // What was asked for before the last reply may have been set then.
  const asked = recentUserText(messages.slice(messages.map(({ role }) => role).lastIndexOf('assistant') + 1))
  const canRemind = tools.some(({ name }) => name === 'reminder_create')
  const isDoubtful = findActionClaim(text) !== undefined || (canRemind && promisesCall(asked, text))
  return isDoubtful ? unexecutedClaimNudge(stripDesireTags(text), tools.length > 0) : undefined
}

/**
 * Asks the model whether it has only said so, and lets it do what is missing; true when its words stand as they are.
 * What it has streamed stays; what nobody has read yet gives way to the answer.
 */
const mayStand = async (rt: Runtime, call: OpenAiCall, sendRound: SendRound, doubt: string): Promise<boolean> => {
  const claim = call.text
  call.onWhole?.()
  call.sent.push({ role: 'user', content: doubt })
  call.reminded = true
  if (!call.onDelta) call.text = ''
  const answer = await runRounds(rt, call, sendRound).catch((error) => {
    // The reply itself had come, and nobody has called it untrue.
    if (call.executions.length || call.signal?.aborted) throw error
    return 'PASS'
  })
  call.text ||= claim
  return answersPass(answer)
}

const complete = async (
  rt: Runtime,
  call: OpenAiCall,
  sendRound: SendRound,
  options?: { repeatEmpty: boolean },
): Promise<ModelReply> => {
  await runRounds(rt, call, sendRound, options)
  const doubt = doubtOf(call)
  const stands = !doubt || (await mayStand(rt, call, sendRound, doubt))
  return {
    text: call.text.trim() ? call.text : EMPTY_REPLY,
    thinking: call.thinking.trim(),
    usage: call.usage ?? estimatedUsage(call.sent, call.text),
    toolExecutions: call.executions,
    isCut: call.isCut,
    ...(!stands && doubtOf(call) && { unexecuted: true }),
  }
}

/** Whole replies. A call whose streaming failed can go on here; what it has said already stays. */
export const openAiChat = async (rt: Runtime, call: OpenAiCall): Promise<ModelReply> => {
  const reply = await complete(rt, call, wholeRound)
  if (reply.thinking) call.onThinking?.(reply.thinking, reply.thinking)
  return reply
}

export const streamOpenAiChat = (rt: Runtime, call: OpenAiCall): Promise<ModelReply> =>
  complete(rt, call, streamedRound, { repeatEmpty: true })
