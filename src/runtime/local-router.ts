import { recordOf } from './basics/value-rules'
import type { Runtime } from './runtime'

export interface LocalRequest {
  /** The last part of a path that names one record. */
  id: string
  query: URLSearchParams
  body: Record<string, unknown>
}

/** "GET /moods" or "DELETE /moods/<id>", and what it does for the active role. */
export type Routes = Record<string, (request: LocalRequest) => unknown>

export type Request = <Answer = unknown>(
  path: string,
  options?: { method?: string; body?: Record<string, unknown> | string },
) => Promise<Answer>

const bodyOf = (body: Record<string, unknown> | string | undefined): Record<string, unknown> =>
  recordOf(typeof body === 'string' && body ? JSON.parse(body) : body)

/** One REST-shaped way for screens into the lists of the data record. Nothing leaves the page. */
export const createLocalRouter =
  (rt: Runtime): Request =>
  async <Answer>(path: string, { method = 'GET', body }: Parameters<Request>[1] = {}) => {
    const [place = '', search] = path.split('?')
    const [, list, ...rest] = place.split('/')
    const id = rest.pop()
    const name = `${method.toUpperCase()} /${list}${id === undefined ? '' : '/<id>'}`
    const route = rt.joins.routes[name]
    if (!route) throw new Error(`本地 API 尚未实现：${method.toUpperCase()} ${place}`)
    const request = { id: decodeURIComponent(id ?? ''), query: new URLSearchParams(search), body: bodyOf(body) }
    return (await route(request)) as Answer
  }
