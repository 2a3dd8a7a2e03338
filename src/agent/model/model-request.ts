import type { HttpFetch } from '../../platform/phone'
import { clamp, numberOf } from '../../runtime/basics/value-rules'
import type { Runtime } from '../../runtime/runtime'
import type { ProviderConfig } from '../../runtime/types'
import type { ReadingStyle } from '../history/message-text-rules'
import type { CallMessage, ListedTool, ToolContext, ToolExecution } from '../types'
import { brokenOff, mentionsTools, modelError, unreachable } from './model-error-rules'

/** One model call, ready to be sent to either kind of service. */
export interface ModelRequest {
  provider: ProviderConfig
  system: string
  messages: CallMessage[]
  tools: ListedTool[]
  /** The tool that the first round must call; empty for none. */
  forcedTool: string
  sessionKey: string
  context: ToolContext
  /** What the call's tools have done so far. */
  executions: ToolExecution[]
  /** For whole replies. */
  http: HttpFetch
  signal?: AbortSignal
}

const abortReason = (signal: AbortSignal): unknown => signal.reason ?? new DOMException('已停止', 'AbortError')

export const throwIfAborted = (signal?: AbortSignal): void => {
  if (signal?.aborted) throw abortReason(signal)
}

/** Rejects as soon as the signal says so: the phone's own HTTP stack can't be stopped. */
export const orAborted = <T>(signal: AbortSignal | undefined, work: Promise<T>): Promise<T> => {
  if (!signal) return work
  return new Promise((resolve, reject) => {
    const stop = () => reject(abortReason(signal))
    if (signal.aborted) stop()
    signal.addEventListener('abort', stop)
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', stop))
  })
}

export interface ServiceAnswer {
  ok: boolean
  status: number
  /** Undefined when it is no JSON. */
  body: unknown
}

export const readAnswer = async (response: Response): Promise<ServiceAnswer> => {
  const text = await response.text().catch((error) => {
    throw brokenOff(error)
  })
  let body: unknown
  try {
    body = JSON.parse(text)
  } catch {
    if (response.ok) throw modelError('模型服务的回答不完整或无法读取，请重试；一直这样就检查服务地址')
  }
  return { ok: response.ok, status: response.status, body }
}

export interface JsonPost {
  url: string
  headers: Record<string, string>
  body: object
  signal?: AbortSignal
}

const requestInit = ({ headers, body, signal }: JsonPost): RequestInit => ({
  method: 'POST',
  headers,
  body: JSON.stringify(body),
  signal,
})

export const postJson = async (http: HttpFetch, post: JsonPost): Promise<ServiceAnswer> => {
  const answer = http(post.url, requestInit(post)).then(readAnswer, (error) => {
    throw unreachable(error)
  })
  return orAborted(post.signal, answer)
}

const WAIT_LIMIT_MS = 90_000

/** For streams: fails when no answer has begun in time. The signal goes on to stop the reading. */
export const fetchWithWaitLimit = async (rt: Runtime, post: JsonPost): Promise<Response> => {
  const own = new AbortController()
  const stop = () => own.abort()
  post.signal?.addEventListener('abort', stop)
  let late = false
  const cancelLimit = rt.phone.clock.after(WAIT_LIMIT_MS, () => {
    late = true
    stop()
  })
  try {
    return await rt.phone.pageFetch(post.url, requestInit({ ...post, signal: own.signal }))
  } catch (error) {
    throw late ? modelError('模型等待超过 90 秒，已停止本次生成；可以直接重试') : unreachable(error)
  } finally {
    cancelLimit()
  }
}

const readArguments = (given: unknown): Record<string, unknown> => {
  const args: unknown = typeof given === 'string' ? JSON.parse(given || '{}') : (given ?? {})
  if (typeof args !== 'object' || args === null) throw new SyntaxError()
  return args as Record<string, unknown>
}

const parsedArguments = (given: unknown): Record<string, unknown> => {
  try {
    return readArguments(given)
  } catch {
    throw new Error('模型给出的工具参数不完整，工具没有运行')
  }
}

/** Runs one tool that the model asked for. Whatever goes wrong is a result for the model, never the end of the call. */
export const runToolCall = async (
  rt: Runtime,
  { tools, context, signal, executions }: ModelRequest,
  name: string,
  args: unknown,
): Promise<unknown> => {
  throwIfAborted(signal)
  const tool = tools.find((listed) => listed.name === name)
  let output: unknown = { error: '工具不存在' }
  try {
    if (tool) {
      const run = rt.toolRunner.runTool(tool, parsedArguments(args), context)
      // What the app's own tools do is waited for, so that the caller can undo it.
      output = await (tool.source === 'mcp' ? orAborted(signal, run) : run)
    }
  } catch (error) {
    output = rt.toolRunner.toolFailure(tool, error)
  }
  executions.push({ name: name || 'unknown', output })
  return output
}

/** The toy device's screen tells the user when the model can't control it. */
export const reportDeviceToolUnsupported = (rt: Runtime, { tools }: ModelRequest, message: string): void => {
  if (!mentionsTools(message) || !tools.some((tool) => tool.name === 'control_device')) return
  rt.phone.events.emit('morvik-ble-tool-unsupported', { message })
}

/** How this install writes stored messages for a model. */
export const readingStyle = (rt: Runtime): ReadingStyle => ({
  phoneApp: rt.phone.platform !== 'web',
  timestamps: rt.records.settings().messageTimestamps,
})

/** How many requests one call may take; read at every round, so a change counts at once. */
export const toolRoundLimit = (rt: Runtime): number =>
  clamp(Math.floor(numberOf(rt.records.settings().agentToolRounds)), 5, 20)

export const TOO_MANY_ROUNDS = '工具调用轮次过多，已安全停止'
export const EMPTY_REPLY = '(空回复)'
