import { recordOf } from '../../runtime/basics/value-rules'
import { within } from '../../runtime/basics/within'
import type { Runtime } from '../../runtime/runtime'
import {
  canConnect,
  isHttps,
  makeDeviceCredential,
  PUSH_TIME_LIMIT_MS,
  type ServerConnection,
  serverAddress,
  serverPushSettings,
  serverResponseError,
} from './server-rules'

export interface ServerRequest {
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  body?: object
}

export type LoginResult = { ok: true; token: string } | { ok: false; message: string }

/** The optional server that keeps watch while the app is closed. */
export interface CompanionServer {
  /** Null while there is none that may be used. */
  connection(): ServerConnection | null
  /** There is one, and server push is switched on. */
  pushConfigured(): boolean
  /** The reply's JSON. A refusal fails with a `ServerError`. */
  request(path: string, request?: ServerRequest): Promise<Record<string, unknown>>
  /** The same, but it also fails when the server takes too long. */
  serverPushRequest: CompanionServer['request']
  /** Makes a new identity at that server. Nothing is stored, and it never fails. */
  registerServerCredential(server: { baseUrl?: string }): Promise<LoginResult>
}

const JSON_BODY = { 'content-type': 'application/json' }

const parse = (text: string): unknown => {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

export const createCompanionServer = (rt: Runtime): CompanionServer => {
  const connection = () => {
    const stored = serverPushSettings(rt.records.settings())
    return canConnect(stored) ? stored : null
  }

  const request: CompanionServer['request'] = async (path, { method = 'GET', body } = {}) => {
    const server = connection()
    if (!server) throw new Error('还没有连接服务器')
    const response = await rt.phone.fetch(server.baseUrl + path, {
      method,
      headers: { ...JSON_BODY, authorization: `Bearer ${server.token}` },
      ...(body && { body: JSON.stringify(body) }),
    })
    const text = await response.text()
    const answer = parse(text)
    if (!response.ok) throw serverResponseError(response.status, answer)
    // The login page of a hotel's network also comes with a 200.
    if (answer === undefined && text.trim()) throw new Error('服务端的回答无法识别')
    return recordOf(answer)
  }

  /** The phone's HTTP stack cannot stop a request that sends something, so nobody tries to. */
  const inTime = async <Value>(work: Promise<Value>): Promise<Value> => {
    const outcome = await within(rt.phone.clock, PUSH_TIME_LIMIT_MS, work)
    if (outcome === 'late') throw new Error('服务端没有及时回答')
    return outcome
  }

  return {
    connection,
    pushConfigured: () => connection()?.enabled === true,
    request,
    serverPushRequest: (path, options) => inTime(request(path, options)),

    async registerServerCredential({ baseUrl = '' }) {
      const address = serverAddress(baseUrl)
      if (!isHttps(address)) return { ok: false, message: '服务地址需要以 https:// 开头' }
      const credential = makeDeviceCredential(rt.phone)
      try {
        const login = { method: 'POST', headers: JSON_BODY, body: JSON.stringify({ credential }) }
        const { ok, status } = await inTime(rt.phone.fetch(`${address}/v1/register`, login))
        if (ok) return { ok, token: credential }
        return { ok, message: status === 429 ? '尝试太频繁，请 10 分钟后再试' : `获取失败（${status}）` }
      } catch {
        return { ok: false, message: '连不上服务器，请检查网络或服务地址' }
      }
    },
  }
}
