import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import type { HttpFetch } from '../../../src/platform/phone'
import { createEmotionRoutes } from './emotion'
import { type RouteRequest, type Routes, refusal } from './routes'
import { createStarMapRoutes } from './star-map'

export interface PracticeCompanionServer {
  /** Whoever reaches for the server's public address lands here; any other address is nowhere. */
  http: HttpFetch
  /** Every request that came with the token, oldest first. */
  requests: (RouteRequest & { route: string })[]
  close(): Promise<void>
}

/** What the app's settings name; the app speaks to nothing but https. */
export const COMPANION_ADDRESS = 'https://companion.test'
export const COMPANION_TOKEN = 'practice-token'

const answer = (response: ServerResponse, status: number, body: object) => {
  response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body))
}

const findRoute = (routes: Routes, route: string): [Routes[string], string[]] => {
  for (const [pattern, run] of Object.entries(routes)) {
    const match = new RegExp(`^${pattern.replace(/:id/g, '([^/]+)')}$`).exec(route)
    if (match) return [run, match.slice(1).map(decodeURIComponent)]
  }
  throw refusal(404, 'NOT_FOUND', `没有 ${route}`)
}

/** The companion server as far as it has been needed. A feature adds its routes in a file of its own. */
export const startCompanionServer = async ({ port = 0 } = {}): Promise<PracticeCompanionServer> => {
  const routes: Routes = { ...createEmotionRoutes(), ...createStarMapRoutes() }
  const requests: PracticeCompanionServer['requests'] = []

  const handle = async (request: IncomingMessage): Promise<object> => {
    const { pathname, searchParams: query } = new URL(request.url ?? '', 'http://localhost')
    const body = await text(request)
    if (request.headers.authorization !== `Bearer ${COMPANION_TOKEN}`) throw refusal(401, 'UNAUTHORIZED', '令牌无效')
    const route = `${request.method} ${pathname}`
    const [run, ids] = findRoute(routes, route)
    const received = { route, query, ids, body: body ? JSON.parse(body) : undefined }
    requests.push(received)
    return run(received)
  }

  const server = createServer((request, response) => {
    handle(request).then(
      (body) => answer(response, 200, body),
      ({ status = 500, code, message }) => answer(response, status, { error: { code, message } }),
    )
  })
  server.listen(port, '127.0.0.1')
  await once(server, 'listening')
  const local = `http://127.0.0.1:${(server.address() as AddressInfo).port}`

  return {
    http: async (url, init) => {
      if (!url.startsWith(COMPANION_ADDRESS)) throw new TypeError('Failed to fetch')
      return fetch(local + url.slice(COMPANION_ADDRESS.length), init)
    },
    requests,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }
}
