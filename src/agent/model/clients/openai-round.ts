import type { HttpFetch } from '#src/platform/phone'
import { orAborted } from '#src/runtime/basics/aborted'
import { recordOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { systemMessage } from '../../history/wire-message-rules'
import type { TokenUsage } from '../../types'
import { createStreamedRound, type RoundReply, readWholeRound, type StreamEvent } from '../../wire/openai-reply-rules'
import {
  endpoint,
  openAiBody,
  openAiHeaders,
  reportsStreamedUsage,
  type WireMessage,
} from '../../wire/openai-request-rules'
import { nextFromService, readSseStream, type Verdict } from '../../wire/sse-stream'
import { addUsage, type ReportedUsage, raiseUsage } from '../../wire/usage-rules'
import {
  brokenOff,
  isNoChannelError,
  mayBeAboutTools,
  modelError,
  refusalError,
  serviceError,
  unreadable,
} from '../model-error-rules'
import { addRound, continueText, type SpokenText } from './continue-text'
import {
  fetchWithWaitLimit,
  type JsonPost,
  parseAnswer,
  postJson,
  readAnswer,
  type ServiceAnswer,
  sendAsTaken,
} from './model-http'
import type { ModelRequest } from './model-request'
import { reportDeviceToolUnsupported } from './tool-calls'

/**
 * A call to an OpenAI-compatible service as far as it has come. After a failed request it can go on from here,
 * so that what its tools have done is done once.
 */
export interface OpenAiCall extends ModelRequest, SpokenText {
  /** The system message, the history, and what the rounds added. */
  sent: WireMessage[]
  round: number
  thinking: string
  usage: TokenUsage | null
  isCut?: boolean
}

/** One request and its reply; null when the service takes no tools and the call goes on without. */
export type SendRound = (rt: Runtime, call: OpenAiCall) => Promise<RoundReply | null>

const roundRequest = (rt: Runtime, call: OpenAiCall, streamed: boolean) => {
  const request = { ...call, streamed, firstRound: call.round === 0, ios: rt.phone.platform === 'ios' }
  return {
    url: endpoint(call.provider, '/chat/completions'),
    headers: openAiHeaders(request),
    body: openAiBody(request),
    signal: call.signal,
  }
}

const throwIfError = (body: unknown): void => {
  const error = serviceError(body)
  if (error) throw modelError(error.message || '模型服务报告了一个错误', { code: error.code })
}

const refusedRound = (rt: Runtime, call: OpenAiCall, { status, body }: ServiceAnswer): null => {
  const { message: said, code } = refusalError(body)
  if (rt.phone.platform === 'ios') {
    throw modelError(`模型返回 ${status}：${said || '请求失败'}（本轮工具未被自动关闭）`, { status })
  }
  if (rt.phone.platform === 'android' && isNoChannelError(said)) {
    throw modelError(said, { status, code: 'provider_group_exhausted' })
  }
  const message = said || `模型返回 ${status}`
  reportDeviceToolUnsupported(rt, call, message)
  const refusal = modelError(message, { status, code })
  if (call.round > 0 || !call.tools.length || !mayBeAboutTools(refusal)) throw refusal
  call.tools = []
  call.sent[0] = systemMessage(call.systemWithoutTools(), call.provider.type === 'openrouter')
  return null
}

const offeredTo = ({ tools }: OpenAiCall): string[] => tools.map(({ name }) => name)

const readWhole = (call: OpenAiCall, { body }: ServiceAnswer): RoundReply => {
  throwIfError(body)
  const { choices, usage } = recordOf(body)
  if (!Array.isArray(choices)) throw unreadable()
  call.usage = addUsage(call.usage, usage as ReportedUsage)
  return readWholeRound(body, call.round, offeredTo(call))
}

export const wholeRound: SendRound = async (rt, call) => {
  const answer = await sendAsTaken(call.rewordings, roundRequest(rt, call, false), (post) =>
    postJson(rt, call.http, post),
  )
  if (!answer.ok) return refusedRound(rt, call, answer)
  const reply = readWhole(call, answer)
  addRound(call, reply.text)
  return reply
}

const showWhole = (call: OpenAiCall, answer: ServiceAnswer, show: (text: string) => void): RoundReply => {
  const reply = readWhole(call, answer)
  show(reply.text)
  return reply
}

/** Most services send the usage, and with it what their cache saved, in an event of its own after the reply. */
const USAGE_GRACE_MS = 1200

const readStream = async (
  rt: Runtime,
  call: OpenAiCall,
  response: Response,
  { show, takeBack }: ReturnType<typeof continueText>,
): Promise<RoundReply> => {
  const listener = {
    onText: show,
    onTakenBack: takeBack,
    onReasoning: (piece: string, all: string) =>
      call.provider.thinkingEnabled && !call.reminded && call.onThinking?.(piece, call.thinking + all),
  }
  const reply = createStreamedRound(call.round, listener, call.thinkingHabit, offeredTo(call))
  const usageFollows = reportsStreamedUsage(call.provider)
  let finished = false
  const onEvent = (event: StreamEvent): Verdict => {
    throwIfError(event)
    call.usage = raiseUsage(call.usage, event.usage)
    const finish = reply.take(event)
    if (finish === 'error') throw brokenOff('the service ended the reply with an error')
    if (finished && event.usage) return 'stop'
    if (!finish) return 'more'
    finished = true
    return usageFollows && !event.usage ? 'finish' : 'stop'
  }
  const options = { finishGraceMs: USAGE_GRACE_MS, signal: call.signal }
  const { withoutDone, plainBody } = await readSseStream(rt.phone.clock, response, onEvent, options)
  // A relay that loses its own connection ends the stream as if all were well.
  if (withoutDone && reply.isUnfinished()) throw brokenOff('the stream ended before the reply')
  return plainBody ? showWhole(call, parseAnswer(response, plainBody), show) : reply.end()
}

interface StreamAnswer extends ServiceAnswer {
  /** Still unread. */
  stream?: Response
}

/** A refusal is read whole, and so is the reply of a model that may not stream. */
const openStream = async (rt: Runtime, http: HttpFetch, post: JsonPost): Promise<StreamAnswer> => {
  if (!post.body.stream) return postJson(rt, http, post)
  const response = await fetchWithWaitLimit(rt, post)
  if (response.ok) return { ok: true, status: response.status, body: undefined, stream: response }
  return nextFromService(rt.phone.clock, orAborted(post.signal, readAnswer(response)))
}

export const streamedRound: SendRound = async (rt, call) => {
  const answer = await sendAsTaken(call.rewordings, roundRequest(rt, call, true), (post) =>
    openStream(rt, call.http, post),
  )
  if (!answer.ok) return refusedRound(rt, call, answer)
  const text = continueText(call)
  const reply = answer.stream ? await readStream(rt, call, answer.stream, text) : showWhole(call, answer, text.show)
  text.settle()
  return reply
}
