import type { Clock } from '#src/platform/phone'
import { parseJson } from '#src/runtime/basics/loose-json-rules'
import { within } from '#src/runtime/basics/within'
import type { Runtime } from '#src/runtime/runtime'
import { withoutSecrets } from './secret-rules'
import { SERVER_TIME_LIMIT_MS } from './server-rules'

export interface JsonRequest {
  method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** Goes as the Bearer token. */
  token?: string
  body?: object
  signal?: AbortSignal
}

export interface JsonReply {
  ok: boolean
  status: number
  /** Undefined when the reply is no JSON, null when it is empty. */
  answer: unknown
}

/** The login page of a hotel's network also comes with a 200. */
export const UNREADABLE_ANSWER = '服务端的回答无法识别'

export const NO_CONNECTION = '连不上服务器，请检查网络或服务地址'

/** Fails only when no whole reply comes. */
export const sendJson = async (
  rt: Runtime,
  url: string,
  { method, token, body, signal }: JsonRequest,
): Promise<JsonReply> => {
  // The words of a refusal go on into logs and status lines.
  const hideSecrets = (name: string, value: unknown) =>
    typeof value === 'string' && ['message', 'error'].includes(name)
      ? withoutSecrets(value, { token, settings: rt.records.settings() })
      : value
  try {
    const response = await rt.phone.fetch(url, {
      method,
      headers: { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
      ...(body && { body: JSON.stringify(body) }),
      signal,
    })
    const { ok, status } = response
    const text = await response.text()
    return { ok, status, answer: text.trim() ? parseJson(text, ok ? undefined : hideSecrets) : null }
  } catch {
    // The client's own words are English, and may quote the token.
    throw new Error(NO_CONNECTION)
  }
}

/** The phone's HTTP stack cannot stop a request that sends something; only the waiting ends. */
export const inTime = async <Value>(clock: Clock, work: Promise<Value>, ms = SERVER_TIME_LIMIT_MS): Promise<Value> => {
  const outcome = await within(clock, ms, work)
  if (outcome === 'late') throw new Error('服务端没有及时回答')
  return outcome
}
