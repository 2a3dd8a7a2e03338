import type { ServiceRequest, ServiceRoutes } from '../practice-service'

export { refusal } from '../practice-service'

/** Someone who has logged in. */
export interface Account {
  id: string
  token: string
}

export type RouteRequest = ServiceRequest<Account>

/** By method and path: "GET /v1/emotion". */
export type Routes = ServiceRoutes<Account>

/** Every account gets routes of its own, and with them all that they remember. */
export const perAccount = (create: () => Routes): Routes => {
  const all = new Map<Account, Routes>()
  const run = (route: string) => (request: RouteRequest) => {
    const own = all.get(request.caller) ?? create()
    all.set(request.caller, own)
    return own[route]!(request)
  }
  return Object.fromEntries(Object.keys(create()).map((route) => [route, run(route)]))
}
