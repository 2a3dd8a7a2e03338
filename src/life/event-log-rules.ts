import type { WorldEvent } from './types'

const MOST_EVENTS = 4000

export interface EventLog {
  /** Adds those that were never told before; answers whether there were any. */
  add(events: WorldEvent[]): boolean
  /** The newest ones. The given list itself when nothing was added. */
  events(): WorldEvent[]
}

export const createEventLog = (given: WorldEvent[]): EventLog => {
  const known = new Set(given.map(({ idempotencyKey }) => idempotencyKey))
  const added: WorldEvent[] = []
  return {
    add(events) {
      const fresh = events.filter(({ idempotencyKey }) => !known.has(idempotencyKey))
      for (const event of fresh) known.add(event.idempotencyKey)
      added.push(...fresh)
      return fresh.length > 0
    },
    events: () => (added.length ? [...given, ...added].slice(-MOST_EVENTS) : given),
  }
}
