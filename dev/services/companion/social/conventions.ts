import { type RouteRequest, type Routes, refusal } from '../routes'
import { type Message, messageView, type Person, type World } from './world'

/** Like `Routes`, but with the caller's person, and without `ok` in the answer. */
export type SocialRoutes = Record<string, (request: RouteRequest & { me: Person }) => object | Promise<object>>

export const invalid = (why: string) => refusal(422, 'INVALID', why)

/** A field that must be a text of `min` to `max` characters. */
export const textField = (value: unknown, max: number, min = 1): string => {
  if (typeof value !== 'string' || value.trim().length < min || value.length > max) {
    throw invalid(`需要 ${min} 到 ${max} 个字`)
  }
  return value
}

export const messageBody = (value: unknown) => textField(value, 2000)

export const avatarField = (value: unknown): string | null => {
  if (value === null) return null
  if (!/^(data|https):/i.test(textField(value, 4096))) throw invalid('头像地址不对')
  return value as string
}

export const numberIn = (query: URLSearchParams, name: string): number | undefined => {
  const value = query.get(name)
  if (value !== null && !/^\d{1,19}$/.test(value)) throw invalid(`${name} 不是数字`)
  return value === null ? undefined : Number(value)
}

/** Newest first. With `since` it is the page that follows that number, else the last one. */
export const messagePage = (messages: Message[], query: URLSearchParams) => {
  const limit = numberIn(query, 'limit') ?? 50
  const bounds = ['before', 'since', 'through'].map((name) => numberIn(query, name))
  if (limit < 1 || limit > 100) throw invalid('limit 是 1 到 100')
  if (bounds.filter((bound) => bound !== undefined).length > 1) throw invalid('只能给一个游标')
  const [before = Infinity, since, through = Infinity] = bounds
  const within = messages.filter(({ seq }) => seq < before && seq > (since ?? 0) && seq <= through)
  const page = since === undefined ? within.slice(-limit) : within.slice(0, limit)
  return { messages: page.reverse().map(messageView), hasMore: within.length > limit }
}

/** Every change needs a `requestId`; one that was carried out before is answered as then, and not done again. */
export const withConventions = (world: World, routes: SocialRoutes): Routes => {
  const done = new Map<string, { asked: string; answer: object }>()

  const serve = (run: SocialRoutes[string]) => async (request: RouteRequest) => {
    const me = world.person(request.caller.id)
    if (request.route.startsWith('GET ')) return { ok: true, ...(await run({ ...request, me })) }

    const key = `${me.userId} ${textField(request.body?.requestId, 128, 8)}`
    const asked = JSON.stringify([request.route, request.body])
    if (!done.has(key)) done.set(key, { asked, answer: run({ ...request, me }) })
    const first = done.get(key)!
    if (first.asked !== asked) throw refusal(409, 'REQUEST_ID_REUSED', '这个 requestId 用于另一个请求')
    return { ok: true, ...(await first.answer) }
  }
  return Object.fromEntries(Object.entries(routes).map(([route, run]) => [route, serve(run)]))
}
