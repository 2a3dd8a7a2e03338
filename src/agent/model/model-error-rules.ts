import { parseJson } from '#src/runtime/basics/loose-json-rules'
import { cutText } from '#src/runtime/basics/text-rules'
import { isRecord, listOf, recordOf, textOf } from '#src/runtime/basics/value-rules'
import { isTooLong } from '../summary/summary-error-rules'

export interface ModelError extends Error {
  /** The HTTP status of the service's answer. */
  status?: number
  code?: string
  /** What the HTTP client said, when the connection failed. */
  clientText?: string
}

export const modelError = (message: string, facts: Omit<ModelError, keyof Error> = {}): ModelError =>
  Object.assign(new Error(message), facts)

/** HTTP clients word their failures each in their own way; a person reads one sentence. */
const connectionError = (message: string) => (failure: unknown) =>
  modelError(message, { clientText: textOf(recordOf(failure).message) || String(failure) })

export const unreachable = connectionError('没有收到模型服务的回答，请检查网络和服务地址后重试')
export const brokenOff = connectionError('模型的回复中途断开了，可以直接重试')

export const timedOut = (ms: number): ModelError =>
  modelError(`模型回答超时（等了 ${Math.round(ms / 1000)} 秒），请稍后再试，或者换一个模型`, { code: 'model_timeout' })

/** Where the address lacks its /v1, services show their website. */
export const openedWebPage = (): ModelError => modelError('这个地址打开的是网页', { code: 'web_page' })

/** A wrong address may also answer with JSON of another kind. */
export const unreadable = (): ModelError => modelError('模型服务的回答不完整或无法读取，请重试；一直这样就检查服务地址')

/** The page's cross-origin rules or its network stood in the way; the phone's own HTTP stack may get through. */
export const isPageFailure = (error: unknown): boolean =>
  /failed to fetch|networkerror|load failed|cors/i.test((error as ModelError).clientText ?? '')

const BUSY = /provider returned|overloaded|engine is currently|bad gateway|502|503|504|too many requests|rate limit/i
const NO_MONEY = /balance|quota|余额|额度|配额|欠费/i

/** In the middle of a stream only the code can tell the status. */
const isBusy = ({ status, code }: ModelError): boolean => /^(?:429|5\d\d)$/.test(`${status ?? code}`)

/** The service is busy; the same request may work in a moment. */
export const isPassingFailure = (error: unknown): boolean => {
  const { message } = error as ModelError
  if (NO_MONEY.test(message) || isNoChannelError(message) || mentionsTools(message) || isTooLong(error)) return false
  return isBusy(error as ModelError) || BUSY.test(message)
}

const KEY_OR_MONEY = [401, 402, 403]

/** Many services refuse tools without naming them, so they may be why, unless something else plainly is. */
export const mayBeAboutTools = (refusal: ModelError): boolean =>
  mentionsTools(refusal.message) ||
  !(KEY_OR_MONEY.includes(refusal.status ?? 0) || isBusy(refusal) || isTooLong(refusal))

/** Services refuse pictures in words that nobody can list: 422 where only texts are read, 413 where one is too large. */
export const mayBeAboutPicture = (refusal: ModelError): boolean =>
  [400, 413, 422].includes(refusal.status ?? 0) && !mentionsTools(refusal.message) && !isTooLong(refusal)

export interface ServiceError {
  message: string
  code: string
}

const MOST_WORDS = 500

/** The words of an error; services give them several names, and put them into one another. */
const wordsOf = (error: unknown): string => {
  if (Array.isArray(error)) return wordsOf(error[0])
  if (!isRecord(error)) return cutText(textOf(error), MOST_WORDS)
  return wordsOf(error.message || error.msg || error.detail)
}

/** OpenRouter itself says no more than "Provider returned error"; this is what the model's own service said. */
const wordsPassedOn = (error: unknown): string => {
  const { raw } = recordOf(recordOf(error).metadata)
  const answer = parseJson(textOf(raw)) ?? raw
  const words = wordsOf(recordOf(answer).error || answer)
  return words.trimStart().startsWith('<') ? '' : words
}

/** The error that a service reports, with whatever status; relays put it beside the half reply, Gemini in a list. */
export const serviceError = (answer: unknown): ServiceError | null => {
  const body = recordOf(Array.isArray(answer) ? answer[0] : answer)
  const error = body.error || recordOf(listOf(body.choices)[0]).error
  if (!error) return null
  const { code, type } = recordOf(error)
  return { message: [wordsOf(error), wordsPassedOn(error)].filter(Boolean).join(': '), code: textOf(code || type) }
}

/** Why a request was refused; some services then leave out the `error` around their words. */
export const refusalError = (answer: unknown): ServiceError => {
  const { message, code } = serviceError(answer) ?? { message: '', code: textOf(recordOf(answer).code) }
  return { message: message || wordsOf(answer), code }
}

/** A relay service has no working channel for the key's group. */
export const isNoChannelError = (text: string): boolean =>
  /当前分组|暂无可用服务节点|无可用渠道|无可用服务节点|no available channel|no available account|under group/i.test(
    text,
  )

export const mentionsTools = (text: string): boolean => /tool|function[ _-]?call/i.test(text)

export const endIfHungUp = (signal?: AbortSignal): void => {
  if (signal?.aborted) throw Object.assign(new Error('Call ended'), { name: 'AbortError' })
}
