import type { HttpFetch } from '../../platform/phone'
import { within } from '../../runtime/basics/within'
import type { Runtime } from '../../runtime/runtime'
import { brokenOff, modelError, unreachable } from './model-error-rules'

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

/** A whole reply comes only when its last word is written. */
const WHOLE_LIMIT_MS = 300_000

export const postJson = async (rt: Runtime, http: HttpFetch, post: JsonPost): Promise<ServiceAnswer> => {
  const request = http(post.url, requestInit(post)).then(readAnswer, (error) => {
    throw unreachable(error)
  })
  const answer = await within(rt.phone.clock, WHOLE_LIMIT_MS, orAborted(post.signal, request))
  if (answer === 'late') throw modelError('模型等待超过 5 分钟，已停止本次生成；可以直接重试')
  return answer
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
