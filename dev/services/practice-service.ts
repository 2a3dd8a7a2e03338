import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Duplex } from 'node:stream'
import { buffer, text } from 'node:stream/consumers'
import { pipeline } from 'node:stream/promises'
import type { HttpFetch } from '#src/platform/phone'

export interface ServiceRequest<Caller> {
  /** Method and path: "GET /v1/emotion". */
  route: string
  query: URLSearchParams
  /** What stands in the path where the route says ":id". */
  ids: string[]
  // biome-ignore lint/suspicious/noExplicitAny: each route reads what its clients send.
  body: any
  caller: Caller
  /** Aborts when the client has gone or the service ends; a route that waits heeds it. */
  gone: AbortSignal
}

/** An object is the JSON of a 200; any other success is a `Response`. A refusal is thrown. */
export type ServiceRoutes<Caller> = Record<string, (request: ServiceRequest<Caller>) => object | Promise<object>>

/** A refusal as the services word it. `more` joins the reply's `error`. */
export const refusal = (status: number, code: string, message: string, more: object = {}): Error =>
  Object.assign(new Error(message), { status, code, more })

export const need = (holds: unknown, what: string): void => {
  if (!holds) throw refusal(422, 'INVALID', `${what} 不对`)
}

export interface ServiceFault {
  /** Such as "POST /v1/ack"; any request when missing. */
  route?: string
  /**
   * "refuse": an error status. "hang": no answer ever. "garbage": a 200 that is no JSON. None of these does the work.
   * "drop the answer": the work is done, then the connection breaks. "break down": the same, and from then on
   * everything is refused.
   */
  how: 'refuse' | 'hang' | 'garbage' | 'drop the answer' | 'break down'
  /** Of a refusal; 503 when missing. */
  status?: number
  /** So many requests in a row, also `Infinity`; one when missing. */
  times?: number
}

export interface PracticeService<Caller = unknown> {
  /** What the app's settings name; the app speaks to nothing but https. */
  address: string
  /** Where it really listens, on loopback. */
  port: number
  /** Whoever reaches for the address lands here; any other address is nowhere. */
  http: HttpFetch
  /** Every request that reached a route, oldest first. */
  requests: ServiceRequest<Caller>[]
  fail(fault: ServiceFault): void
  /** Forgets the faults that are still to come. */
  recover(): void
  /** For one that stands at a real service's address: from now on, whoever has no practice token gets the real one. */
  passStrangersOn(http: typeof fetch): void
  close(): Promise<void>
}

interface ServiceOptions<Caller> {
  /** `https://<name>.test` */
  address: string
  /** Who holds this Bearer token; nobody is refused with 401. */
  identify(token: string): Caller | undefined
  /** For a service that takes its token bare, in a header of its own. */
  tokenHeader?: string
  routes: ServiceRoutes<Caller>
  /** Those that need no token. */
  openRoutes?: ServiceRoutes<undefined>
  /** The body of a refusal, for a service that words them its own way. */
  wordRefusal?(message: string): object
  /** Takes the requests for a WebSocket. */
  upgrade?(request: IncomingMessage, socket: Duplex, head: Buffer): void
}

const findRoute = <Caller>(routes: ServiceRoutes<Caller>, route: string) => {
  for (const [pattern, run] of Object.entries(routes)) {
    const match = new RegExp(`^${pattern.replace(/:id/g, '([^/]+)')}$`).exec(route)
    if (match) return { run, ids: match.slice(1).map(decodeURIComponent) }
  }
}

const readBody = (body: string): unknown => {
  try {
    return body ? JSON.parse(body) : undefined
  } catch {
    throw refusal(400, 'BAD_REQUEST', '请求不是 JSON')
  }
}

/** They belong to the way here, or tell of the page. */
const LOCAL_HEADERS =
  /^(host|connection|cookie|origin|referer|accept-encoding|content-length|transfer-encoding|sec-.*)$/

/** The answer comes piece by piece: it may be a model's streamed reply. */
const passOn = async (
  http: typeof fetch,
  url: string,
  request: IncomingMessage,
  response: ServerResponse,
  signal: AbortSignal,
) => {
  const headers = Object.entries(request.headers).filter(([name]) => !LOCAL_HEADERS.test(name)) as [string, string][]
  const body = await buffer(request)
  const answer = await http(url, { method: request.method, headers, body: body.length ? body : undefined, signal })
  const kept = [...answer.headers].filter(([name]) => name === 'content-type' || name === 'retry-after')
  response.writeHead(answer.status, Object.fromEntries(kept))
  await pipeline(answer.body ?? [], response)
}

/** A JSON service behind an https address that exists on this computer only. */
export const startPracticeService = async <Caller>({
  address,
  identify,
  tokenHeader,
  routes,
  openRoutes = {},
  wordRefusal,
  upgrade,
}: ServiceOptions<Caller>): Promise<PracticeService<Caller>> => {
  const requests: ServiceRequest<Caller>[] = []
  let faults: (ServiceFault & { times: number })[] = []
  let realHttp: typeof fetch | undefined

  const takeFault = (route: string) => {
    const fault = faults.find((one) => (one.route ?? route) === route && one.times > 0)
    if (fault) fault.times -= 1
    return fault
  }

  const callerOf = ({ headers }: IncomingMessage) => {
    const token = tokenHeader
      ? headers[tokenHeader]?.toString()
      : /^Bearer (.+)$/.exec(headers.authorization ?? '')?.[1]
    return token ? identify(token) : undefined
  }

  const respond = async (request: IncomingMessage, response: ServerResponse, gone: AbortSignal) => {
    const { pathname, search, searchParams: query } = new URL(request.url ?? '', address)
    if (realHttp && !callerOf(request)) {
      // A real service that cannot be reached is a broken connection, as it would be without us.
      return passOn(realHttp, address + pathname + search, request, response, gone).catch(() => response.destroy())
    }
    const route = `${request.method} ${pathname}`
    const body = readBody(await text(request))
    const fault = takeFault(route)
    if (fault?.how === 'hang') return
    if (fault?.how === 'garbage') return response.writeHead(200).end('<html>Welcome to the hotel network')
    if (fault?.how === 'break down') faults.push({ how: 'refuse', times: Infinity })
    if (fault?.how === 'refuse') throw refusal(fault.status ?? 503, 'ON_COMMAND', '练习服务器奉命拒绝')

    const open = findRoute(openRoutes as ServiceRoutes<Caller | undefined>, route)
    const caller = callerOf(request) as Caller
    if (!open && !caller) throw refusal(401, 'UNAUTHORIZED', '令牌无效')
    const found = open ?? findRoute(routes, route)
    if (!found) throw refusal(404, 'NOT_FOUND', `没有 ${route}`)

    const received = { route, query, ids: found.ids, body, caller, gone }
    requests.push(received)
    const answer = await found.run(received)
    if (fault) return response.destroy()
    const whole = answer instanceof Response ? answer : Response.json(answer)
    const bytes = Buffer.from(await whole.arrayBuffer())
    return response.writeHead(whole.status, Object.fromEntries(whole.headers)).end(bytes)
  }

  const server = createServer((request, response) => {
    response.setHeader('access-control-allow-origin', '*')
    if (request.method === 'OPTIONS') {
      response.setHeader('access-control-allow-headers', request.headers['access-control-request-headers'] ?? '')
      return response.writeHead(204, { 'access-control-allow-methods': '*' }).end()
    }
    const gone = new AbortController()
    response.on('close', () => gone.abort())
    return respond(request, response, gone.signal).catch(({ status = 500, code, message, more }) => {
      response.writeHead(status, { 'content-type': 'application/json' })
      response.end(JSON.stringify(wordRefusal?.(message) ?? { ok: false, error: { code, message, ...more } }))
    })
  })
  if (upgrade) server.on('upgrade', upgrade)
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo

  return {
    address,
    port,
    http: async (url, init) => {
      if (!url.startsWith(`${address}/`)) throw new TypeError('Failed to fetch')
      return fetch(`http://127.0.0.1:${port}${url.slice(address.length)}`, init)
    },
    requests,
    fail: (fault) => {
      faults.push({ times: 1, ...fault })
    },
    recover: () => {
      faults = []
    },
    passStrangersOn: (http) => {
      realHttp = http
    },
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }
}
