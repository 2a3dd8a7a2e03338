import { bareAddress } from '#src/runtime/basics/text-rules'
import { randomUuid } from '#src/runtime/basics/uuid-rules'
import { numberOf, recordOf } from '#src/runtime/basics/value-rules'
import { within } from '#src/runtime/basics/within'
import type { Runtime } from '#src/runtime/runtime'

/** What the runtime's requests and those of the friends screen have in common. */

export interface SocialServerConfig {
  baseUrl: string
  token: string
}

export type SocialMethod = 'GET' | 'POST' | 'PUT' | 'DELETE'
export type SocialReply = Record<string, unknown>

export const UNREACHABLE = '服务器暂未连接，请稍后重试'

const isPlainHttps = (address: string): boolean => {
  try {
    const { protocol, username, password } = new URL(address)
    return protocol === 'https:' && !username && !password && !/[?#]/.test(address)
  } catch {
    return false
  }
}

/** Null where there is none. The switch for server push plays no part. */
export const socialConnection = (rt: Runtime): SocialServerConfig | null => {
  if (rt.phone.platform !== 'android') return null
  const { serverPush } = rt.records.settings()
  const baseUrl = bareAddress(serverPush.baseUrl)
  const token = serverPush.token.trim()
  return token && isPlainHttps(baseUrl) ? { baseUrl, token } : null
}

export const sameConnection = (a: SocialServerConfig | null, b: SocialServerConfig | null): boolean =>
  a?.baseUrl === b?.baseUrl && a?.token === b?.token

/** A template tag that encodes whatever is put into the path. */
export const socialPath = (parts: TemplateStringsArray, ...values: (string | number)[]): string =>
  parts.reduce((path, part, at) => path + encodeURIComponent(values[at - 1]!) + part)

/** The HTTP status of a refusal; 0 for any other failure. */
export const statusOf = (error: unknown): number => numberOf(recordOf(error).status)

/** After any other failure the server may have done the work all the same. */
export const isRefusedForGood = (error: unknown): boolean => {
  const status = statusOf(error)
  return status > 0 && status < 500 && status !== 429
}

type SocialChange = [path: string, SocialMethod, body: object]

/** A change that is tried again keeps its id, so that the server carries it out once. */
export const createRequestIds = (rt: Runtime) => {
  const ids = new Map<string, string>()
  /** Like, unlike, like: under its first id the server would take the second like for a repetition. */
  const forgetPath = (path: string) => {
    for (const key of [...ids.keys()]) if (JSON.parse(key)[0] === path) ids.delete(key)
  }
  return {
    clear: () => ids.clear(),
    forget: (request: SocialChange) => void ids.delete(JSON.stringify(request)),
    async send<Reply>(request: SocialChange, run: (body: object) => Promise<Reply>) {
      const key = JSON.stringify(request)
      const requestId = ids.get(key) ?? randomUuid(rt.phone)
      const forget = () => ids.get(key) === requestId && ids.delete(key)
      if (request[1] !== 'POST') forgetPath(request[0])
      ids.set(key, requestId)
      try {
        const reply = await run({ ...request[2], requestId })
        forget()
        return reply
      } catch (error) {
        if (isRefusedForGood(error)) forget()
        throw error
      }
    },
  }
}

export interface SocialExchange {
  path: string
  method: SocialMethod
  body?: object
  stop?: AbortController
}

/** One request with its whole answer; `reply` is empty when that is no JSON. */
export const exchange = async (
  rt: Runtime,
  { baseUrl, token }: SocialServerConfig,
  { path, method, body, stop = new AbortController() }: SocialExchange,
): Promise<{ ok: boolean; status: number; reply: SocialReply }> => {
  // Encoding leaves the ids "." and ".." as they are, and they would lead to another endpoint.
  if (/\/\.\.?([/?]|$)/.test(path)) return { ok: false, status: 404, reply: {} }

  const send = async () => {
    const asked = rt.phone.fetch(baseUrl + path, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      ...(body && { body: JSON.stringify(body) }),
      redirect: 'error',
      cache: 'no-store',
      signal: stop.signal,
    })
    // The phone's own words for a lost network are English.
    const response = await asked.catch(() => {
      throw new Error(UNREACHABLE)
    })
    if (response.redirected) throw new Error(UNREACHABLE)
    return { ok: response.ok, status: response.status, reply: recordOf(await response.json().catch(() => null)) }
  }
  // The phone's HTTP stack may take no notice of the signal.
  const answer = await within(rt.phone.clock, path.startsWith('/v1/events') ? 30_000 : 12_000, send())
  if (answer !== 'late') return answer
  stop.abort()
  throw new Error(UNREACHABLE)
}
