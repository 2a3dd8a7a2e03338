import { recordOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { inTime, type JsonRequest, NO_CONNECTION, sendJson, UNREADABLE_ANSWER } from './json-request'
import {
  canConnect,
  isHttps,
  makeDeviceCredential,
  type ServerConnection,
  serverAddress,
  serverPushSettings,
  serverResponseError,
} from './server-rules'

export type ServerRequest = Partial<Omit<JsonRequest, 'token'>>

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

export const createCompanionServer = (rt: Runtime): CompanionServer => {
  const connection = () => {
    const stored = serverPushSettings(rt.records.settings())
    return canConnect(stored) ? stored : null
  }

  const request: CompanionServer['request'] = async (path, { method = 'GET', ...options } = {}) => {
    const server = connection()
    if (!server) throw new Error('还没有连接服务器')
    const { token, baseUrl } = server
    const { ok, status, answer } = await sendJson(rt, baseUrl + path, { ...options, method, token })
    if (!ok) throw serverResponseError(status, answer)
    if (answer === undefined) throw new Error(UNREADABLE_ANSWER)
    return recordOf(answer)
  }

  return {
    connection,
    pushConfigured: () => connection()?.enabled === true,
    request,
    serverPushRequest(path, options) {
      // While a server hangs, each minute's check would leave one more request open.
      const stop = new AbortController()
      const asked = request(path, { ...options, signal: stop.signal })
      return inTime(rt.phone.clock, asked).finally(() => stop.abort())
    },

    async registerServerCredential({ baseUrl = '' }) {
      const address = serverAddress(baseUrl)
      if (!isHttps(address)) return { ok: false, message: '服务地址需要以 https:// 开头' }
      const credential = makeDeviceCredential(rt.phone)
      try {
        const login = sendJson(rt, `${address}/v1/register`, { method: 'POST', body: { credential } })
        const { ok, status } = await inTime(rt.phone.clock, login)
        if (ok) return { ok, token: credential }
        return { ok, message: status === 429 ? '尝试太频繁，请 10 分钟后再试' : `获取失败（${status}）` }
      } catch {
        return { ok: false, message: NO_CONNECTION }
      }
    },
  }
}
