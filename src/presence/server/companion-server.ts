import { recordOf } from '../../runtime/basics/value-rules'
import type { Runtime } from '../../runtime/runtime'
import { canConnect, type ServerConnection, serverPushSettings, serverResponseError } from './server-rules'

export interface ServerRequest {
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  body?: object
}

/** The optional server that keeps watch while the app is closed. */
export interface CompanionServer {
  /** Null while there is none that may be used. */
  connection(): ServerConnection | null
  /** The reply's JSON. A refusal fails with a `ServerError`. */
  request(path: string, request?: ServerRequest): Promise<Record<string, unknown>>
}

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
  return {
    connection,

    async request(path, { method = 'GET', body } = {}) {
      const server = connection()
      if (!server) throw new Error('还没有连接服务器')
      const response = await rt.phone.fetch(server.baseUrl + path, {
        method,
        headers: { 'content-type': 'application/json', authorization: `Bearer ${server.token}` },
        ...(body && { body: JSON.stringify(body) }),
      })
      const answer = parse(await response.text())
      if (!response.ok) throw serverResponseError(response.status, answer)
      return recordOf(answer)
    },
  }
}
