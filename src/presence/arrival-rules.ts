import { isSilence } from '#src/agent/model/silence-rules'
import { withoutOwnName } from '#src/agent/reply/own-name-rules'
import type { ChatMessage } from '#src/agent/types'
import { splitThinkTags } from '#src/agent/wire/think-rules'
import { withoutTimeStamp } from './android/scheduler-rules'

/** The window event that tells the screens of messages from a server; its detail is `{ conversationIds }`. */
export const MESSAGES_ARRIVED = 'morvik-messages-arrived'

export const conversationsOf = (arrivals: { message: ChatMessage }[]): string[] => [
  ...new Set(arrivals.map(({ message }) => message.conversationId)),
]

/** What a sender hands over as the model wrote it, without thoughts and the role's own name. Empty when it keeps quiet. */
export const arrivedWords = (text: string, name: string): string => {
  const said = withoutOwnName(withoutTimeStamp(splitThinkTags(text).visible), name).trim()
  return isSilence(said) ? '' : said
}

/** A sender's clock may be wrong. A time still to come would keep its chat the newest, and unread, until then. */
export const arrivalTime = (at: number | undefined, now: number): number => (at && at > 0 && at < now ? at : now)

/** The preference that holds words on their way to the continuous runtime. */
export const RUNTIME_OUTBOX_KEY = 'morvik-agent-continuous-runtime-outbox-v1'
