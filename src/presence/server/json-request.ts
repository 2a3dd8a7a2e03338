import type { Clock, Phone } from '../../platform/phone'
import { within } from '../../runtime/basics/within'

export interface JsonRequest {
  method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** Goes as the Bearer token. */
  token?: string
  body?: object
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

const parse = (text: string): unknown => {
  try {
    return text.trim() ? JSON.parse(text) : null
  } catch {
    return undefined
  }
}

/** Fails only when no whole reply comes. */
export const sendJson = async (phone: Phone, url: string, { method, token, body }: JsonRequest): Promise<JsonReply> => {
  try {
    const response = await phone.fetch(url, {
      method,
      headers: { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
      ...(body && { body: JSON.stringify(body) }),
    })
    return { ok: response.ok, status: response.status, answer: parse(await response.text()) }
  } catch {
    // The client's own words are English, and may quote the token.
    throw new Error(NO_CONNECTION)
  }
}

/** The phone's HTTP stack cannot stop a request that sends something, so nobody tries to. */
export const inTime = async <Value>(clock: Clock, ms: number, work: Promise<Value>): Promise<Value> => {
  const outcome = await within(clock, ms, work)
  if (outcome === 'late') throw new Error('服务端没有及时回答')
  return outcome
}
