import type { Clock, HttpFetch } from '#src/platform/phone'
import { orAborted } from '#src/runtime/basics/aborted'
import { within } from '#src/runtime/basics/within'
import type { Runtime } from '#src/runtime/runtime'
import {
  findRefusal,
  MORE_TOKENS,
  type RequestBody,
  type Rewording,
  reworded,
  WITHOUT_PICTURE,
  withoutOldestPicture,
} from '../../wire/refusal-rules'
import {
  brokenOff,
  mayBeAboutPicture,
  modelError,
  openedWebPage,
  refusalError,
  timedOut,
  unreachable,
  unreadable,
} from '../model-error-rules'

/** Long enough for a model that thinks; a service that never answers must not hold up what waits for it. */
export const ANSWER_LIMIT_MS = 180_000

/** Gives the work a signal that stops it when the caller does, or when its time is over. */
export const withTimeLimit = async <Answer>(
  clock: Clock,
  { ms, signal, late = timedOut }: { ms: number; signal?: AbortSignal; late?: (ms: number) => Error },
  work: (signal: AbortSignal) => Promise<Answer>,
): Promise<Answer> => {
  const own = new AbortController()
  try {
    const answer = await within(clock, ms, orAborted(signal, work(own.signal)))
    if (answer !== 'late') return answer as Answer
    throw late(ms)
  } catch (error) {
    own.abort()
    throw error
  }
}

export interface ServiceAnswer {
  ok: boolean
  status: number
  /** Undefined when it is no JSON. */
  body: unknown
}

export const parseAnswer = ({ ok, status }: Response, text: string): ServiceAnswer => {
  try {
    return { ok, status, body: JSON.parse(text) }
  } catch {
    if (ok) throw /^\s*</.test(text) ? openedWebPage() : unreadable()
    return { ok, status, body: undefined }
  }
}

export const readAnswer = async (response: Response): Promise<ServiceAnswer> => {
  const text = await response.text().catch((error) => {
    throw brokenOff(error)
  })
  return parseAnswer(response, text)
}

export interface JsonPost {
  url: string
  headers: Record<string, string>
  body: RequestBody
  signal?: AbortSignal
}

/** Sends the request in the form that the model is known to take; after a refusal of its form, once more reworded. */
export const sendAsTaken = async <Answer extends ServiceAnswer>(
  known: Set<Rewording>,
  post: JsonPost,
  send: (post: JsonPost) => Promise<Answer>,
): Promise<Answer> => {
  const body = reworded(post.body, known)
  const answer = await send({ ...post, body })
  if (answer.ok) return answer
  const { message, code } = refusalError(answer.body)
  const rewording = findRefusal(body, message)
  if (rewording) return sendAsTaken(known.add(rewording), post, send)
  const refusal = modelError(message, { status: answer.status, code })
  if (!WITHOUT_PICTURE.concerns(body) || !mayBeAboutPicture(refusal)) return answer
  // Not remembered: perhaps only this picture was refused, and the model sees the next one.
  return sendAsTaken(known, { ...post, body: withoutOldestPicture(post.body) }, send)
}

interface RoundEnd {
  text: string
  calls: unknown[]
  finishReason: string
}

/** OpenAI's word for it, and Anthropic's. */
export const endsAtLimit = ({ finishReason }: Pick<RoundEnd, 'finishReason'>): boolean =>
  ['length', 'max_tokens'].includes(finishReason)

/**
 * Sends once more, with more room for the reply, when the model's thoughts have left none. What was only cut off stands,
 * and finds that room when somebody asks again.
 */
export const sendWithRoom = async <Reply extends RoundEnd | null>(
  known: Set<Rewording>,
  send: () => Promise<Reply>,
): Promise<Reply> => {
  const hadRoom = known.has(MORE_TOKENS)
  const reply = await send()
  if (hadRoom || !reply || !endsAtLimit(reply)) return reply
  known.add(MORE_TOKENS)
  return reply.text.trim() || reply.calls.length ? reply : send()
}

/** Fails when `read` has not come to its end in time. */
const postWithin = <Answer>(
  rt: Runtime,
  http: HttpFetch,
  { url, headers, body, signal }: JsonPost,
  limit: { ms: number; words: string },
  read: (response: Response) => Answer | Promise<Answer>,
): Promise<Answer> => {
  const late = () => modelError(`模型等待超过 ${limit.words}，已停止本次生成；可以直接重试`, { code: 'model_timeout' })
  return withTimeLimit(rt.phone.clock, { ms: limit.ms, signal, late }, (own) =>
    http(url, { method: 'POST', headers, body: JSON.stringify(body), signal: own }).then(read, (error) => {
      throw unreachable(error)
    }),
  )
}

/** A whole reply comes only when its last word is written. */
export const postJson = (rt: Runtime, http: HttpFetch, post: JsonPost): Promise<ServiceAnswer> =>
  postWithin(rt, http, post, { ms: 300_000, words: '5 分钟' }, readAnswer)

/** For streams: fails when no answer has begun in time. */
export const fetchWithWaitLimit = (rt: Runtime, post: JsonPost): Promise<Response> =>
  postWithin(rt, rt.phone.pageFetch, post, { ms: 90_000, words: '90 秒' }, (response) => response)
