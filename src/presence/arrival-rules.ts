import type { ChatMessage } from '#src/agent/types'

/** The window event that tells the screens of messages from a server; its detail is `{ conversationIds }`. */
export const MESSAGES_ARRIVED = 'morvik-messages-arrived'

export const conversationsOf = (arrivals: { message: ChatMessage }[]): string[] => [
  ...new Set(arrivals.map(({ message }) => message.conversationId)),
]

/** A sender's clock may be wrong. A time still to come would keep its chat the newest, and unread, until then. */
export const arrivalTime = (at: number | undefined, now: number): number => (at && at > 0 && at < now ? at : now)

/** Preferences that hold words on their way: to the continuous runtime, and from the iPhone's relay. */
export const RUNTIME_OUTBOX_KEY = 'morvik-agent-continuous-runtime-outbox-v1'
export const RELAY_NOTE_KEY = 'vemo-relay-unsaved'
