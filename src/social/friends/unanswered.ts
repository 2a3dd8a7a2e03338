import { compareSeq } from '../server/seq-rules'
import type { ServerMessage } from '../types'

interface Unanswered {
  path: string
  body: string
  /** The newest message of the thread when this one was sent. */
  after: string
  arrived(): void
}

/**
 * Messages that were sent without an answer so far. One that shows in its thread has arrived all the same: it must not
 * wait to be sent again, and the same words on another day must not be taken for a second try.
 */
export const createUnanswered = () => {
  const waiting = new Map<string, Unanswered>()
  const keyOf = (path: string, body: string) => JSON.stringify([path, body])

  return {
    add: (message: Unanswered) => void waiting.set(keyOf(message.path, message.body), message),
    remove: (path: string, body: string) => void waiting.delete(keyOf(path, body)),
    clear: () => waiting.clear(),
    /** `own`: what the user wrote, among the messages just fetched from that path. */
    findAmong(path: string, own: ServerMessage[]) {
      for (const { body, seq } of own) {
        const message = waiting.get(keyOf(path, body))
        if (!message || compareSeq(seq, message.after) <= 0) continue
        waiting.delete(keyOf(path, body))
        message.arrived()
      }
    },
  }
}
