export interface RouteRequest {
  query: URLSearchParams
  /** What stands in the path where the route says ":id". */
  ids: string[]
  // biome-ignore lint/suspicious/noExplicitAny: each route reads what its clients send.
  body: any
}

/** By method and path: "GET /v1/emotion". A refusal is thrown. */
export type Routes = Record<string, (request: RouteRequest) => object>

/** A refusal as the server words it. */
export const refusal = (status: number, code: string, message: string): Error =>
  Object.assign(new Error(message), { status, code })
