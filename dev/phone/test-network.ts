import type { HttpFetch } from '#src/platform/phone'
import type { SimulatedPhone } from './simulate-phone'

/** Real requests under a phone whose time the test moves. */
export const createTestNetwork = (answer: HttpFetch) => {
  const underWay = new Set<Promise<unknown>>()
  let held: { path: string; until: Promise<unknown> } | undefined

  const http: HttpFetch = async (url, init) => {
    if (held && url.includes(held.path)) await held.until
    const whole = answer(url, init).then(async (response) => new Response(await response.arrayBuffer(), response))
    underWay.add(whole)
    return whole.finally(() => underWay.delete(whole))
  }

  /** Time stands still while a server is answering, or every time limit would strike. */
  const pass = async (phone: SimulatedPhone, ms = 500) => {
    for (let step = 0; step < 10; step++) {
      for (await phone.settle(); underWay.size; await phone.settle()) await Promise.allSettled(underWay)
      await phone.advance(ms / 10)
    }
  }

  return {
    http,
    pass,
    /** What the work comes to while so much time passes. */
    done: async <Value>(phone: SimulatedPhone, work: Promise<Value>, ms?: number): Promise<Value> => {
      await Promise.allSettled([work, pass(phone, ms)])
      return work
    },
    /** Requests for this path get no answer until they are let go. */
    hold(path: string) {
      let letGo = () => {}
      held = { path, until: new Promise<void>((resolve) => (letGo = resolve)) }
      return letGo
    },
  }
}

export type TestNetwork = ReturnType<typeof createTestNetwork>
