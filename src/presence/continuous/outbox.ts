import type { Preferences } from '#src/platform/phone'
import { eachOnce } from '#src/runtime/basics/list-rules'
import { parseJson } from '#src/runtime/basics/loose-json-rules'
import { isRecord, listOf } from '#src/runtime/basics/value-rules'
import { createQueue } from '#src/runtime/queue'
import { RUNTIME_OUTBOX_KEY } from '../arrival-rules'
import type { RuntimeEvent } from './event-rules'

const KEPT_EVENTS = 300

/** The events that the runtime has not confirmed. When the phone's storage fails, so do these, and nothing is lost. */
export interface Outbox {
  add(event: RuntimeEvent): Promise<unknown>
  read(): Promise<RuntimeEvent[]>
  /** By ids or deduplication keys. */
  remove(keys: unknown[]): Promise<unknown>
}

export const createOutbox = (preferences: Preferences): Outbox => {
  const queue = createQueue()
  /** They go in with the next write that succeeds. */
  let unwritten: RuntimeEvent[] = []

  const read = async () =>
    listOf<RuntimeEvent>(parseJson((await preferences.get(RUNTIME_OUTBOX_KEY)) ?? '')).filter((event) =>
      isRecord(event),
    )
  const change = (changed: (events: RuntimeEvent[]) => RuntimeEvent[]) =>
    queue('', async () => {
      const events = changed(await read()).slice(-KEPT_EVENTS)
      await preferences.set(RUNTIME_OUTBOX_KEY, JSON.stringify(events))
    })

  return {
    async add(event) {
      const waiting = [...unwritten, event].slice(-KEPT_EVENTS)
      unwritten = waiting
      await change((stored) => eachOnce([...stored, ...waiting]))
      unwritten = unwritten.filter((one) => !waiting.includes(one))
    },
    read: () => queue('', read),
    remove: (keys) =>
      change((stored) => stored.filter((one) => !keys.includes(one.id) && !keys.includes(one.deduplication_key))),
  }
}
